Demo.Set = (function ($) {
    return function (params, id) {
        var self = this;
        var at = 0;
        Demo.Kit.scored(
            self,
            function () {
                return Demo.Kit.sum(children, 'getScore');
            },
            function () {
                return Demo.Kit.sum(children, 'getMaxScore');
            },
        );
        var children = Demo.Kit.children(self, params.questions, id);
        self.getXAPIData = function () {
            return {
                statement: self.createXAPIEventTemplate('completed').data.statement,
                children: children.map(function (child) {
                    return child.getXAPIData();
                }),
            };
        };
        self.attach = function ($box) {
            self.setActivityStarted();
            var show = function () {
                $box.empty().addClass('demo');
                if (at < children.length) {
                    children[at].attach($('<div/>').appendTo($box));
                    $box.append(
                        Demo.Kit.button(at + 1 < children.length ? 'Next' : 'Finish', function () {
                            at++;
                            show();
                        }),
                    );
                } else {
                    $box.append($('<p/>', { text: 'Result: ' + self.getScore() + ' / ' + self.getMaxScore() }));
                    var passed = (100 * self.getScore()) / self.getMaxScore() >= params.pass;
                    $box.append(
                        Demo.Kit.button('Retry', function () {
                            children.forEach(function (child) {
                                child.resetTask();
                            });
                            at = 0;
                            show();
                        }),
                    );
                    self.triggerXAPIScored(self.getScore(), self.getMaxScore(), 'completed', true, passed);
                }
                self.trigger('resize');
            };
            show();
        };
    };
})(H5P.jQuery);
