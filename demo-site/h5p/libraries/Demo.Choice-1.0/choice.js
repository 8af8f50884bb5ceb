Demo.Choice = (function ($) {
    return function (params, id, extras) {
        var self = this;
        var chosen = [];
        var right = params.answers.flatMap(function (answer, index) {
            return answer.correct ? [index] : [];
        });
        Demo.Kit.scored(
            self,
            function () {
                return Number(String(chosen) === String(right));
            },
            function () {
                return 1;
            },
        );
        self.getTitle = function () {
            return (extras && extras.metadata && extras.metadata.title) || 'Choice';
        };
        self.getXAPIData = function () {
            return { statement: createStatement().data.statement };
        };
        self.resetTask = function () {
            chosen = [];
        };
        self.attach = function ($box) {
            self.setActivityStarted();
            var $answer = $('<div/>', { class: 'demo-answer', role: 'status' });
            var type = params.kind === 'multi' ? 'checkbox' : 'radio';
            var $labels = params.answers.map(function (answer, index) {
                var $input = $('<input/>', { type: type, name: 'answer' + (self.subContentId || '') }).on('change', function () {
                    chosen = $box
                        .find('input')
                        .toArray()
                        .flatMap(function (input, at) {
                            return input.checked ? [at] : [];
                        });
                    self.triggerXAPI('interacted');
                });
                return $('<label/>').append($input, $('<span/>').html(answer.text));
            });
            var $check = Demo.Kit.button(params.check, function () {
                $answer.text(self.getScore() ? 'Right' : 'Not quite').toggleClass('demo-right', self.getScore() === 1);
                self.trigger(createStatement());
                self.trigger('resize');
            });
            $box.addClass('demo').append($('<div/>', { class: 'demo-question' }).html(params.question), $labels, $check, $answer);
            self.trigger('resize');
        };

        function createStatement() {
            var event = self.createXAPIEventTemplate('answered');
            Object.assign(event.getVerifiedStatementValue(['object', 'definition']), {
                type: 'http://adlnet.gov/expapi/activities/cmi.interaction',
                interactionType: 'choice',
                description: { 'en-US': $('<p/>').html(params.question).text() },
                choices: params.answers.map(function (answer, index) {
                    return { id: String(index), description: { 'en-US': $('<p/>').html(answer.text).text() } };
                }),
                correctResponsesPattern: [right.join('[,]')],
            });
            event.setScoredResult(self.getScore(), 1, self, true, self.getScore() === 1);
            event.data.statement.result.response = chosen.join('[,]');
            return event;
        }
    };
})(H5P.jQuery);
