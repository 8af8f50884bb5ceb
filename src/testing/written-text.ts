/** What a form has to leave as it is: a text in two languages with a formula, and the picture `crab.png`. */
export const WRITTEN_TEXT =
    '<p><span lang="en" class="multilang">A crab</span><span lang="de" class="multilang">Eine Krabbe</span> of \\(x^2\\) cm</p>' +
    '<p><img src="@@PLUGINFILE@@/crab.png" alt="Crab"></p>';
