// The icons that people with an account see first.
export {
    calendar,
    chatbubbles,
    chevronBack,
    chevronForward,
    ellipsisVertical,
    folder,
    home,
    map,
    menu,
    newspaperOutline,
    notifications,
    optionsOutline,
    pricetags,
    search,
    star,
    statsChart,
} from 'ionicons/icons';
