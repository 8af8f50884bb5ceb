// Shared by the content types of the demo site.
var Demo = window.Demo || {};
window.Demo = Demo;
Demo.Kit = {
    patch: 1,
    button: function (label, act) {
        return H5P.jQuery('<button/>', {
            type: 'button',
            class: 'demo-button',
            text: label,
            'data-patch': Demo.Kit.patch,
            click: act,
        });
    },
    /** What every content answers that can be scored. */
    scored: function (content, getScore, getMaxScore) {
        H5P.EventDispatcher.call(content);
        content.getScore = getScore;
        content.getMaxScore = getMaxScore;
    },
    /** Makes contents of a content, and passes on that they grow. */
    children: function (parent, actions, id) {
        return actions.map(function (action) {
            var child = H5P.newRunnable(action, id, undefined, undefined, { parent: parent });
            child.on('resize', function () {
                parent.trigger('resize');
            });
            return child;
        });
    },
    sum: function (contents, name) {
        return contents.reduce(function (sum, content) {
            return sum + content[name]();
        }, 0);
    },
};
