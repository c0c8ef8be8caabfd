// Each place on the page has its text from one side only, so that no letter is lost or stands there twice. The order is that
// of the recognised text; what only the layer has stands beside its neighbours in the layer.
#include "Vote/TextLayer/word_join.h"

#include "Vote/TextLayer/word_choice.h"

namespace voting {
namespace {

constexpr uint8_t ENDS = VOTE_WORD_END | VOTE_LINE_END;

class Joiner {
public:
    Joiner(CVoteRes &out, const CVoteSync &sync)
        : out_(out), a_(*sync.GetResultA()), b_(*sync.GetResultB()), linksA_(sync.GetArray(&a_)),
          linksB_(sync.GetArray(&b_)), layer_(a_), read_(b_), places_(find_places(sync, layer_, read_)),
          typed_(was_typed(sync)), sources_(choose_sources(sync, layer_, read_, places_, typed_)),
          additions_(places_.places.size())
    {
        out.Free();
        out.SetImage(b_.GetImage());
        out.SetCheck(b_.GetCheck());
    }

    void join()
    {
        place_unread_words();
        add_lines(); // above all that was read
        for (uint32_t word = 0; word < read_.count(); ++word) {
            const uint32_t number = places_.ofRead[word];
            const Place &place = places_.places[number];
            const Additions &additions = additions_[number];
            const CVoteObj &end = b_[read_.end(word) - 1];
            if (word == place.read.front())
                add_words(additions.before);
            if (sources_[number] == Source::READ)
                add_read(word);
            else if (sources_[number] == Source::LAYER && word == place.read.front())
                replace(place, end);
            else if (end.Has(VOTE_LINE_END) && out_.GetObjNum())
                last().flags |= ENDS;
            if (word == place.read.back()) {
                go_on(additions.behind);
                lines_.insert(lines_.end(), additions.lines.begin(), additions.lines.end());
            }
            if (end.Has(VOTE_LINE_END))
                add_lines();
        }
        add_lines();
    }

private:
    // Words that only the layer has, beside a place that was read.
    struct Additions {
        std::vector<uint32_t> before, behind;
        std::vector<uint32_t> lines; // below the line of the place
    };

    bool ends_line(uint32_t word) const { return a_[layer_.end(word) - 1].Has(VOTE_LINE_END); }

    void place_unread_words()
    {
        const auto was_read = [&](uint32_t word) { return !places_.places[places_.ofLayer[word]].read.empty(); };
        for (uint32_t first = 0, end; first < layer_.count(); first = end + 1) {
            for (end = first; end < layer_.count() && !was_read(end);)
                ++end;
            place_unread_words(first, end);
        }
    }

    // The rest of a line stays behind its beginning, a beginning before its rest, whole lines below the one before.
    void place_unread_words(uint32_t first, uint32_t end)
    {
        Additions *const above = first ? &additions_[places_.ofLayer[first - 1]] : nullptr;
        Additions *const below = end < layer_.count() ? &additions_[places_.ofLayer[end]] : nullptr;
        uint32_t lastLine = end;
        while (lastLine > first && !ends_line(lastLine - 1))
            --lastLine;
        bool goesOn = above && !ends_line(first - 1);
        for (uint32_t word = first; word < end; ++word) {
            std::vector<uint32_t> &words = goesOn                      ? above->behind
                                           : word >= lastLine && below ? below->before
                                           : above                     ? above->lines
                                                                       : lines_;
            if (sources_[places_.ofLayer[word]] == Source::LAYER)
                words.push_back(word);
            goesOn = goesOn && !ends_line(word);
        }
    }

    CVoteObj &last() { return out_[out_.GetObjNum() - 1]; }

    void add_words(const std::vector<uint32_t> &words)
    {
        for (uint32_t word : words)
            out_.AddObjs(a_, layer_.first(word), layer_.size(word));
    }

    void add_lines()
    {
        add_words(lines_);
        if (!lines_.empty())
            last().flags |= ENDS; // the line's last word may have been left out
        lines_.clear();
    }

    void add_read(uint32_t word)
    {
        for (uint32_t i = read_.first(word); i < read_.end(word); ++i) {
            out_.AddObjs(b_, i, 1);
            if (const uint32_t count = typed_ ? linksB_.GetSyncNum(i) : 0)
                add_unread_letters(linksB_.GetFirstItem(i)[count - 1]);
        }
    }

    // Where the layer has letters that neither side can tell, the reader should see that something is missing.
    void add_unread_letters(uint32_t before)
    {
        const uint8_t ends = last().flags & ENDS;
        for (uint32_t i = before + 1; i < layer_.end(layer_.of(before)); ++i) {
            if (linksA_.GetSyncNum(i) || a_.GetVoteString()[a_[i].start] != CHR_REJECTED)
                return;
            last().flags &= uint8_t(~ENDS);
            out_.AddObjs(a_, i, 1);
            last().flags = uint8_t((last().flags & ~ENDS) | ends);
        }
    }

    // What ended behind the last word ends behind these.
    void go_on(const std::vector<uint32_t> &words)
    {
        if (words.empty())
            return;
        const uint8_t lineEnd = last().flags & VOTE_LINE_END;
        last().flags = uint8_t((last().flags & ~VOTE_LINE_END) | VOTE_WORD_END);
        add_words(words);
        last().flags = uint8_t((last().flags & ~VOTE_LINE_END) | VOTE_WORD_END | lineEnd);
    }

    void replace(const Place &place, const CVoteObj &old)
    {
        add_words(place.layer);
        const uint8_t wordEnd = (last().Has(VOTE_LINE_END) ? old.flags : last().flags) & VOTE_WORD_END;
        last().flags = uint8_t((last().flags & ~ENDS) | (old.flags & VOTE_LINE_END) | wordEnd);
    }

    CVoteRes &out_;
    const CVoteRes &a_, &b_; // the layer; what was read
    const CVSyncArray &linksA_, &linksB_;
    const Words layer_, read_;
    const Places places_;
    const bool typed_;
    const std::vector<Source> sources_;
    std::vector<Additions> additions_;
    std::vector<uint32_t> lines_; // that wait for the end of the line in hand
};

} // namespace

void join_words(CVoteRes &out, const CVoteSync &sync) { Joiner(out, sync).join(); }

} // namespace voting
