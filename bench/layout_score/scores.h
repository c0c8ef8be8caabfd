// How well zones agree with the truth; the head of layout_score.cpp tells what is counted.
#pragma once

#include "layout_score/truth.h"
#include "layout_score/zones.h"

struct Share {
    double good = 0, all = 0;
    void add(bool isGood) { all += 1, good += isGood; }
    void operator+=(const Share &o) { good += o.good, all += o.all; }
    double percent() const { return all ? 100 * good / all : 100; }
};

struct Score {
    Share words, lines, zones, order;
    Share ink; // of the truth's words that some zone holds
    void operator+=(const Score &o)
    {
        words += o.words, lines += o.lines, zones += o.zones, order += o.order, ink += o.ink;
    }
    double sum() const { return words.percent() + lines.percent() + zones.percent() + order.percent(); }
};

// Word boxes of the truth reach over what underlines or frames a word.
PIX *without_rules(PIX *page);
// Pixels of the word's letters, and those that lie in a zone.
Share ink_in_zones(const Word &word, const Zones &zones, PIX *letters);
Score score(const Truth &truth, const Zones &zones, PIX *letters); // without rules
