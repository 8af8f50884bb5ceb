import { CoreBlockBaseHandler } from '@core/block/classes/base-block-handler';

/** A type of block that needs no component of its own. Its style class and the key of its title follow from its name. */
export abstract class AddonBlockDeclaredHandler extends CoreBlockBaseHandler {
    override readonly name: string;
    protected readonly styleClass: string;
    protected readonly pluginName: string;

    /**
     * @param blockName The type as sites call it, such as "blog_menu".
     * @param type The type as the app calls it, such as "BlogMenu".
     */
    constructor(
        override readonly blockName: string,
        type: string,
    ) {
        super();
        this.name = `AddonBlock${type}`;
        this.styleClass = `addon-block${type.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`;
        this.pluginName = `addon.block_${type.toLowerCase()}.pluginname`;
    }
}
