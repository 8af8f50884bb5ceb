import {
    ɵɵlistener as createListener,
    ɵɵpipe as createPipe,
    ɵɵreference as getReference,
    ɵɵvalidateAttribute as validateAttribute,
} from '@angular/core';

import { toPlain } from './to-plain';

// What compiled templates of sites call of the framework. Without deferred blocks, animations and plurals: naming all of it
// would make the first load larger for everyone.
export {
    ɵɵdisableBindings,
    ɵɵenableBindings,
    ɵɵnamespaceHTML,
    ɵɵnamespaceMathML,
    ɵɵnamespaceSVG,
    ɵɵresetView,
    ɵɵresolveBody,
    ɵɵresolveDocument,
    ɵɵresolveWindow,
    ɵɵrestoreView,
    ɵɵdefineService,
    ɵɵNgOnChangesFeature,
    ɵɵProvidersFeature,
    ɵɵadvance,
    ɵɵariaProperty,
    ɵɵarrowFunction,
    ɵɵattribute,
    ɵɵclassMap,
    ɵɵclassProp,
    ɵɵcomponentInstance,
    ɵɵconditional,
    ɵɵconditionalBranchCreate,
    ɵɵconditionalCreate,
    ɵɵcontentQuery,
    ɵɵcontentQuerySignal,
    ɵɵcontrol,
    ɵɵcontrolCreate,
    ɵɵdeclareLet,
    ɵɵdefineComponent,
    ɵɵelement,
    ɵɵelementContainer,
    ɵɵelementContainerEnd,
    ɵɵelementContainerStart,
    ɵɵelementEnd,
    ɵɵelementStart,
    ɵɵgetCurrentView,
    ɵɵinterpolate,
    ɵɵinterpolate1,
    ɵɵinterpolate2,
    ɵɵinterpolate3,
    ɵɵinterpolate4,
    ɵɵinterpolate5,
    ɵɵinterpolate6,
    ɵɵinterpolate7,
    ɵɵinterpolate8,
    ɵɵinterpolateV,
    ɵɵloadQuery,
    ɵɵnextContext,
    ɵɵpipeBind1,
    ɵɵpipeBind2,
    ɵɵpipeBind3,
    ɵɵpipeBind4,
    ɵɵpipeBindV,
    ɵɵprojection,
    ɵɵprojectionDef,
    ɵɵproperty,
    ɵɵpureFunction0,
    ɵɵpureFunction1,
    ɵɵpureFunction2,
    ɵɵpureFunction3,
    ɵɵpureFunction4,
    ɵɵpureFunction5,
    ɵɵpureFunction6,
    ɵɵpureFunction7,
    ɵɵpureFunction8,
    ɵɵpureFunctionV,
    ɵɵqueryAdvance,
    ɵɵqueryRefresh,
    ɵɵreadContextLet,
    ɵɵrepeater,
    ɵɵrepeaterCreate,
    ɵɵrepeaterTrackByIdentity,
    ɵɵrepeaterTrackByIndex,
    ɵɵsanitizeHtml,
    ɵɵsanitizeResourceUrl,
    ɵɵsanitizeScript,
    ɵɵsanitizeStyle,
    ɵɵsanitizeUrl,
    ɵɵsanitizeUrlOrResourceUrl,
    ɵɵstoreLet,
    ɵɵstyleMap,
    ɵɵstyleProp,
    ɵɵtemplate,
    ɵɵtemplateRefExtractor,
    ɵɵtext,
    ɵɵtextInterpolate,
    ɵɵtextInterpolate1,
    ɵɵtextInterpolate2,
    ɵɵtextInterpolate3,
    ɵɵtextInterpolate4,
    ɵɵtextInterpolate5,
    ɵɵtextInterpolate6,
    ɵɵtextInterpolate7,
    ɵɵtextInterpolate8,
    ɵɵtextInterpolateV,
    ɵɵtrustConstantHtml,
    ɵɵtrustConstantResourceUrl,
    ɵɵtwoWayBindingSet,
    ɵɵtwoWayListener,
    ɵɵtwoWayProperty,
    ɵɵviewQuery,
    ɵɵviewQuerySignal,
    ɵɵFactoryTarget,
} from '@angular/core';

/** The framework's own failure does not tell authors which pipe is missing. */
export function ɵɵpipe(index: number, name: string): unknown {
    try {
        return createPipe(index, name);
    } catch (error) {
        throw new Error(`The pipe "${name}" cannot be made`, { cause: error });
    }
}

/** What a template gives a name, as `#tabs`, it reads and calls. */
export const ɵɵreference = (index: number): unknown => toPlain(getReference(index));

/** Some events bring a part of the app, as that of tabs does. */
export function ɵɵlistener(...[name, listen, target]: Parameters<typeof createListener>): typeof createListener {
    createListener(name, (event) => listen(toPlain(event)), target);

    return ɵɵlistener;
}

/** Whether a frame may fill the screen harms nobody. What confines a frame has to be there before it loads. */
export function ɵɵvalidateAttribute(value: unknown, tag: string, name: string): unknown {
    return name.toLowerCase() === 'allowfullscreen' ? value : validateAttribute(value, tag, name);
}
