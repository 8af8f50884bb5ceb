Demo.Film = (function ($) {
    return function (params, id) {
        var self = this;
        Demo.Kit.scored(
            self,
            function () {
                return Demo.Kit.sum(children, 'getScore');
            },
            function () {
                return Demo.Kit.sum(children, 'getMaxScore');
            },
        );
        var children = Demo.Kit.children(
            self,
            params.stops.map(function (stop) {
                return stop.action;
            }),
            id,
        );
        self.attach = function ($box) {
            self.setActivityStarted();
            var next = 0;
            var $question = $('<div/>');
            var $film = $('<video/>', { controls: true, playsinline: true, muted: true });
            params.film.forEach(function (source) {
                $film.append($('<source/>', { src: H5P.getPath(source.path, id), type: source.mime }));
            });
            var film = $film[0];
            $film.on('loadedmetadata', function () {
                self.trigger('resize');
            });
            $film.on('timeupdate', function () {
                if (next >= params.stops.length || film.currentTime < params.stops[next].time) {
                    return;
                }
                film.pause();
                children[next++].attach($('<div/>').appendTo($question));
                $question.append(
                    Demo.Kit.button('Go on', function () {
                        $question.empty();
                        film.play();
                        self.trigger('resize');
                    }),
                );
                self.trigger('resize');
            });
            $film.on('ended', function () {
                self.triggerXAPIScored(self.getScore(), self.getMaxScore(), 'completed', true);
            });
            $box.addClass('demo').append($film, $question);
        };
    };
})(H5P.jQuery);
