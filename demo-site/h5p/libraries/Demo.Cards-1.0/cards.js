// Shows a stack of cards one at a time, each turned before the next can be reached. The counter
// `at` is both the place in the stack and the score, and the scoring functions share it with the
// display. Each press of Next raises it and draws the box again, until no card is left and
// completion is reported.
Demo.Cards = (function ($) {
    return function (params, id) {
        var self = this;
        var at = 0;
        // Given as functions, so that the score is read as it stands when asked for.
        Demo.Kit.scored(
            self,
            function () {
                return at;
            },
            function () {
                return params.cards.length;
            },
        );
        self.attach = function ($box) {
            self.setActivityStarted();
            var show = function () {
                var card = params.cards[at];
                var $card = $('<div/>', { class: 'demo-card' });
                $box.empty().addClass('demo').append($card);
                // Past the last card there is no entry: after three cards `at` is 3, and 3 of 3 is
                // reported. An empty stack ends here at once.
                if (!card) {
                    $card.text('All cards seen');
                    self.triggerXAPICompleted(at, at, true);
                } else {
                    if (card.image) {
                        // The picture's height is known only once it has loaded, so the frame is
                        // asked to resize again then.
                        $('<img/>', { src: H5P.getPath(card.image.path, id), alt: '' })
                            .on('load', function () {
                                self.trigger('resize');
                            })
                            .appendTo($card);
                    }
                    var $text = $('<p/>').html(card.front).appendTo($card);
                    var $turn = Demo.Kit.button('Turn', function () {
                        $text.html(card.back);
                        // Next takes the place of Turn, so a card cannot be skipped unturned.
                        $turn.replaceWith(
                            Demo.Kit.button('Next', function () {
                                at++;
                                self.triggerXAPI('progressed');
                                show();
                            }),
                        );
                    }).appendTo($card);
                }
                self.trigger('resize');
            };
            show();
        };
    };
})(H5P.jQuery);
