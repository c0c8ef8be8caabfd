#include "decoder.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace reading {
namespace {

constexpr int NO_SIGN = Codes::NO_SIGN;
constexpr int LONGEST_CODE = 9;
constexpr size_t WIDTHS[LONGEST_CODE + 1] = {5,  10, 16, 16, 16,
                                             16, 16, 16, 16, 16}; // ways that are kept, by codes so far
constexpr float LEAST_CERTAINTY = -20;
constexpr float OFFSET = -0.085f;           // of each step
constexpr float UNKNOWN_WORDS = 2.25f;      // so much worse is what is in no list
constexpr float WORST_IN_WORD = -25 / 7.0f; // certainty of a step in a listed word

float certainty_of(float likelihood)
{
    static const float least = std::exp(LEAST_CERTAINTY);
    return (likelihood > least ? std::log(likelihood) : LEAST_CERTAINTY) + OFFSET;
}

// What may follow a step. The likelihood of the next one may count as that of the code and of none together; then it
// is settled whether the code goes on.
enum Then : uint8_t { ANYTHING, ONLY_SAME, NOT_SAME, THENS };

// How a way came to its place.
enum class Way : uint8_t {
    UNTOLD, // after a space that is also the next listed word's, or before anything was read
    PUNCTUATION,
    UNLISTED,
    NUMBER,
    WORD
};

Way way_of(KnownAs known)
{
    switch (known) {
    case KnownAs::PUNCTUATION: return Way::PUNCTUATION;
    case KnownAs::NUMBER: return Way::NUMBER;
    case KnownAs::WORD: return Way::WORD;
    default: return Way::UNTOLD;
    }
}

// One step of a way.
struct Node {
    int32_t before = -1; // the step before, among all nodes
    int32_t code = -1, sign = NO_SIGN;
    float certainty = 0, sum = 0;
    uint64_t text = 0;                  // tells codes apart that were read so far
    int32_t places = 0, placeCount = 0; // in the lists of words
    Way way = Way::UNTOLD;
    bool atWordStart = false; // the next sign begins a word
    bool startsWord = false, endsWord = false;
    bool repeats = false; // the sign of the step before goes on
};

class Decoder {
public:
    Decoder(const Model &model, const Likelihoods &read, const std::vector<bool> &allowed)
        : model_(model), codes_(*model.codes), read_(read), allowed_(allowed), none_(model.noCode),
          lengths_(std::max(1, std::min(codes_.longest(), LONGEST_CODE))), groups_(size_t(read.codes)),
          beams_(size_t(lengths_) * 2 * THENS), places_(model.words.start())
    {
    }

    // Its steps; none when nothing can be read.
    std::vector<Node> best_way();

private:
    using Beam = std::vector<Node>;

    struct From { // a way, and what it has of the codes of its next sign
        int32_t index = -1;
        int length = 0;
        bool listed = false;
        Then then = ANYTHING;
        Node node{}; // meaningless at the start
        bool is_start() const { return index < 0; }
    };

    Beam &beam(bool listed, Then then, int length) { return beams_[size_t((length * 2 + int(listed)) * THENS + then)]; }
    void rank_codes();
    void rank_rest();
    void go_on(const From &from, size_t group);
    void go_on_with_same(const From &from, size_t group);
    void add_sign(const From &from, int code, int sign, float certainty, Then then);
    void add_listed(const From &from, Node node, Then then);
    void add_part(const From &from, int length, const Node &node, Then then);
    void add_word_start(Node node, Then then);
    bool has_better(bool listed, Then then, float sum);
    void keep_step();
    Node node_after(const From &from, int code, int sign, float certainty) const;
    const Node *last_sign(int32_t index) const;
    float certainty_with_none(const From &from, int code) const;

    const Model &model_;
    const Codes &codes_;
    const Likelihoods &read_;
    const std::vector<bool> &allowed_;
    const int none_, lengths_;
    const float *likelihoods_ = nullptr;     // of the step
    std::array<std::vector<int>, 3> ranked_; // codes: the two likeliest and none, the next ones, the rest
    std::vector<uint8_t> groups_;            // where each code is
    int best_ = -1, second_ = -1;
    std::vector<Beam> beams_;                // of the step
    std::array<Node, THENS> wordStarts_;     // the likeliest; without a code there is none
    std::vector<From> last_;                 // the ways so far
    std::vector<Node> nodes_;                // of all steps before
    std::vector<WordPlace> places_, before_; // those of one step, while places are added
};

// What stands for no code always belongs to the likeliest.
void Decoder::rank_codes()
{
    constexpr size_t LIKELIEST = 5;
    std::array<int, LIKELIEST> top{};
    size_t count = 0;
    for (int code = 0; code < read_.codes; ++code) {
        if (count == LIKELIEST && likelihoods_[code] <= likelihoods_[top[count - 1]])
            continue;
        size_t place = count < LIKELIEST ? count++ : count - 1;
        for (; place > 0 && likelihoods_[top[place - 1]] < likelihoods_[code]; --place)
            top[place] = top[place - 1];
        top[place] = code;
    }
    best_ = top[0];
    second_ = count > 1 ? top[1] : -1;
    for (std::vector<int> &group : ranked_)
        group.clear();
    std::fill(groups_.begin(), groups_.end(), uint8_t(2));
    const auto put = [&](int code, uint8_t group) {
        if (groups_[size_t(code)] != 2)
            return;
        groups_[size_t(code)] = group;
        ranked_[group].push_back(code);
    };
    put(none_, 0);
    for (size_t i = 0; i < count; ++i)
        put(top[i], i < 2 ? 0 : 1);
}

void Decoder::rank_rest()
{
    for (int code = 0; code < read_.codes; ++code)
        if (groups_[size_t(code)] == 2)
            ranked_[2].push_back(code);
}

Node Decoder::node_after(const From &from, int code, int sign, float certainty) const
{
    constexpr uint64_t SPREAD = 0x9E3779B97F4A7C15;
    Node node;
    node.before = from.index;
    node.code = code;
    node.sign = sign;
    node.certainty = certainty;
    node.sum = from.node.sum + certainty;
    node.text = code == none_ ? from.node.text : (from.node.text + uint64_t(code) + 1) * SPREAD;
    return node;
}

const Node *Decoder::last_sign(int32_t index) const
{
    while (index >= 0 && (nodes_[size_t(index)].sign == NO_SIGN || nodes_[size_t(index)].repeats))
        index = nodes_[size_t(index)].before;
    return index < 0 ? nullptr : &nodes_[size_t(index)];
}

void add_to(std::vector<Node> &beam, size_t most, const Node &node)
{
    for (Node &other : beam)
        if (other.code == node.code && other.text == node.text && other.way == node.way &&
            other.atWordStart == node.atWordStart) {
            if (node.sum > other.sum)
                other = node;
            return;
        }
    if (beam.size() < most) {
        beam.push_back(node);
        return;
    }
    const auto worst =
        std::min_element(beam.begin(), beam.end(), [](const Node &a, const Node &b) { return a.sum < b.sum; });
    if (node.sum > worst->sum)
        *worst = node;
}

// Between two likely codes, the step counts for both.
float Decoder::certainty_with_none(const From &from, int code) const
{
    float likelihood = likelihoods_[code] + likelihoods_[none_];
    const int before = from.node.code;
    if (!from.is_start() && from.then == ANYTHING && before != none_ &&
        ((before == best_ && code == second_) || (code == best_ && before == second_)))
        likelihood += likelihoods_[before];
    return certainty_of(likelihood);
}

void Decoder::add_part(const From &from, int length, const Node &part, Then then)
{
    Node node = part;
    node.way = from.is_start() ? (from.listed ? Way::UNTOLD : Way::UNLISTED) : from.node.way;
    if (!from.listed) {
        node.certainty *= UNKNOWN_WORDS;
        node.sum = from.node.sum + node.certainty;
        if (node.certainty < LEAST_CERTAINTY && node.code != none_)
            return;
    } else if (node.certainty <= WORST_IN_WORD) {
        return;
    }
    add_to(beam(from.listed, then, length), WIDTHS[length], node);
}

void Decoder::add_word_start(Node node, Then then)
{
    Node &best = wordStarts_[then];
    if (best.code >= 0 && node.sum <= best.sum)
        return;
    node.atWordStart = true;
    node.places = 0;
    node.placeCount = int32_t(model_.words.start().size());
    best = node;
}

bool Decoder::has_better(bool listed, Then then, float sum)
{
    const Beam &all = beam(listed, then, 0);
    return all.size() >= WIDTHS[0] && std::all_of(all.begin(), all.end(), [&](const Node &n) { return sum <= n.sum; });
}

void Decoder::add_sign(const From &from, int code, int sign, float certainty, Then then)
{
    Node node = node_after(from, code, sign, certainty);
    if (from.listed) {
        if (certainty > WORST_IN_WORD)
            add_listed(from, node, then);
        return;
    }
    Node unlisted = node_after(from, code, sign, certainty * UNKNOWN_WORDS);
    unlisted.way = Way::UNLISTED;
    add_to(beam(false, then, 0), WIDTHS[0], unlisted);
    if (model_.words.empty() || sign == NO_SIGN)
        return;
    // A listed word may follow. Its certainty counts the space before it, which must not suffer from the word before.
    if (sign == Model::SPACE) {
        if (certainty > WORST_IN_WORD)
            add_word_start(node, then);
    } else if (!model_.signs[size_t(sign)].makesWords) {
        add_word_start(unlisted, then);
    }
}

void Decoder::add_listed(const From &from, Node node, Then then)
{
    Beam &listed = beam(true, then, 0), &unlisted = beam(false, then, 0);
    if (node.sign == NO_SIGN) {
        add_to(listed, WIDTHS[0], node);
        return;
    }
    if (has_better(true, then, node.sum) && has_better(false, then, node.sum))
        return; // looking it up takes long
    const Node *last = last_sign(from.index);
    if (node.sign == Model::SPACE) {
        if (last && last->endsWord) {
            node.way = last->way;
            add_word_start(node, then);
            add_to(unlisted, WIDTHS[0], node);
        }
        return;
    }
    const Sign &sign = model_.signs[size_t(node.sign)];
    if (last && last->atWordStart && last->sign != Model::SPACE && model_.signs[size_t(last->sign)].makesWords &&
        sign.makesWords)
        return; // a word cannot end between two letters
    if (last && last->placeCount == 0)
        return; // in no list
    node.startsWord = !last || last->atWordStart;
    const auto before = places_.begin() + (last ? last->places : 0);
    before_.assign(before, before + (last ? last->placeCount : long(model_.words.start().size())));
    const size_t first = places_.size();
    const WordLists::Step step = model_.words.follow(before_, node.sign, sign.isDigit, places_);
    if (step.known == KnownAs::NOTHING)
        return;
    node.way = way_of(step.known);
    node.places = int32_t(first);
    node.placeCount = int32_t(places_.size() - first);
    node.endsWord = step.mayEnd;
    add_to(listed, WIDTHS[0], node);
    if (step.mayEnd && !model_.hasSpaces) {
        node.endsWord = true;
        add_word_start(node, then);
        node.places = node.placeCount = 0;
        add_to(unlisted, WIDTHS[0], node);
    }
}

// The code before, or none between two codes of a sign.
void Decoder::go_on_with_same(const From &from, size_t group)
{
    const int code = from.node.code;
    if (groups_[size_t(code)] == group) {
        const auto repeat = [&](float certainty, Then then) {
            Node node = node_after(from, code, from.node.sign, certainty);
            node.text = from.node.text;
            node.repeats = true;
            add_part(from, from.length, node, then);
        };
        if (from.then != NOT_SAME)
            repeat(certainty_of(likelihoods_[code]), ANYTHING);
        if (from.then == ANYTHING && group == 0 && code != none_)
            repeat(certainty_of(likelihoods_[code] + likelihoods_[none_]), NOT_SAME);
    }
    if (from.then != ONLY_SAME && code != none_ && from.length > 0 && groups_[size_t(none_)] == group)
        add_part(from, from.length, node_after(from, none_, NO_SIGN, certainty_of(likelihoods_[none_])), ANYTHING);
}

void Decoder::go_on(const From &from, size_t group)
{
    if (!from.is_start())
        go_on_with_same(from, group);
    if (from.then == ONLY_SAME)
        return;
    std::array<int, LONGEST_CODE + 1> all; // the codes of the sign so far, and one more
    for (int32_t i = from.length, index = from.index; i-- > 0; index = nodes_[size_t(index)].before) {
        while (nodes_[size_t(index)].repeats || nodes_[size_t(index)].code == none_)
            index = nodes_[size_t(index)].before;
        all[size_t(i)] = nodes_[size_t(index)].code;
    }
    const size_t length = size_t(from.length);
    const Codes::Prefix *prefix = codes_.after({all.data(), length});
    for (int code : ranked_[group]) {
        if (!from.is_start() && from.node.code == code)
            continue;
        const float certainty = certainty_of(likelihoods_[code]);
        const bool isNone = code == none_ && length == 0;
        all[length] = code;
        const int sign = isNone ? NO_SIGN : codes_.sign_of({all.data(), length + 1});
        const bool isAllowed = isNone || (sign != NO_SIGN && (allowed_.empty() || allowed_[size_t(sign)]));
        if (isAllowed && (certainty >= LEAST_CERTAINTY || code == none_)) {
            add_sign(from, code, sign, certainty, ANYTHING);
            if (group == 0 && code != none_)
                add_sign(from, code, sign, certainty_with_none(from, code), ONLY_SAME);
        }
        if (!prefix || from.length + 1 >= lengths_ ||
            !std::binary_search(prefix->next.begin(), prefix->next.end(), code))
            continue;
        add_part(from, from.length + 1, node_after(from, code, NO_SIGN, certainty), ANYTHING);
        if (group == 0 && code != none_)
            add_part(from, from.length + 1, node_after(from, code, NO_SIGN, certainty_with_none(from, code)),
                     ONLY_SAME);
    }
}

void Decoder::keep_step()
{
    for (int then = 0; then < THENS; ++then)
        if (wordStarts_[size_t(then)].code >= 0)
            add_to(beam(true, Then(then), 0), WIDTHS[0], wordStarts_[size_t(then)]);
    wordStarts_ = {};
    last_.clear();
    for (int length = 0; length < lengths_; ++length)
        for (const bool listed : {false, true})
            for (int then = 0; then < THENS; ++then) {
                Beam &all = beam(listed, Then(then), length);
                for (const Node &node : all) {
                    last_.push_back({int32_t(nodes_.size()), length, listed, Then(then), node});
                    nodes_.push_back(node);
                }
                all.clear();
            }
}

std::vector<Node> Decoder::best_way()
{
    for (int step = 0; step < read_.steps; ++step) {
        likelihoods_ = &read_.values[size_t(step) * size_t(read_.codes)];
        rank_codes();
        if (step == 0) {
            go_on({}, 0);
            if (!model_.words.empty())
                go_on({.listed = true}, 0);
        }
        // Less likely codes are tried only when no way can go on with the others.
        const auto is_stuck = [&] {
            for (int length = 0; length < lengths_; ++length)
                if (!beam(false, ANYTHING, length).empty() || !beam(true, ANYTHING, length).empty())
                    return false;
            return true;
        };
        for (size_t group = 0; step > 0 && group < ranked_.size() && is_stuck(); ++group) {
            if (group == 2)
                rank_rest();
            for (const From &from : last_)
                go_on(from, group);
        }
        keep_step();
    }
    const From *best = nullptr;
    for (const From &from : last_) {
        if (from.length > 0 || from.then == ONLY_SAME)
            continue;
        const Node *last = from.listed ? last_sign(from.index) : nullptr;
        if (from.listed && (!last || (!last->endsWord && last->sign != Model::SPACE)))
            continue; // within a word
        if (!best || from.node.sum > best->node.sum)
            best = &from;
    }
    std::vector<Node> way;
    for (int32_t index = best ? best->index : -1; index >= 0; index = nodes_[size_t(index)].before)
        way.push_back(nodes_[size_t(index)]);
    std::reverse(way.begin(), way.end());
    return way;
}

// A sign or a space with its steps.
struct Found {
    int sign;
    float certainty;
    int from, to;
    bool startsWord;
    Way way;
};

// The steps between two signs count for the second, those before a space for the sign before it.
std::vector<Found> signs_of(const std::vector<Node> &way)
{
    std::vector<Found> signs;
    const auto add_to_last = [&](float certainty) {
        signs.back().certainty = std::min(signs.back().certainty, certainty);
    };
    for (size_t step = 0; step < way.size();) {
        float certainty = 0;
        while (step < way.size() && way[step].sign == NO_SIGN)
            certainty = std::min(certainty, way[step++].certainty);
        if (step == way.size()) {
            if (!signs.empty())
                add_to_last(certainty);
            break;
        }
        const Node &first = way[step];
        const bool isSpace = first.sign == Model::SPACE;
        if (isSpace && !signs.empty() && first.way != Way::UNTOLD) {
            add_to_last(certainty);
            certainty = 0;
        }
        Found found{first.sign, certainty, int(step), 0, first.startsWord, first.way};
        do {
            const bool alone = isSpace && way[step].way == Way::UNTOLD; // the steps before it counted for another word
            found.certainty = alone ? way[step].certainty : std::min(found.certainty, way[step].certainty);
            found.way = way[step].way;
        } while (++step < way.size() && way[step].repeats);
        found.to = int(step);
        signs.push_back(found);
    }
    return signs;
}

} // namespace

std::vector<ReadSign> decode(const Model &model, const Likelihoods &read, const std::vector<bool> &allowed)
{
    const std::vector<Found> found = signs_of(Decoder(model, read, allowed).best_way());
    std::vector<ReadSign> signs;
    const auto is_space = [&](size_t i) { return found[i].sign == Model::SPACE; };
    const auto starts_word = [&](size_t i) {
        const auto stands_alone = [&](size_t one) { return !model.signs[size_t(found[one].sign)].makesWords; };
        return is_space(i) || found[i].startsWord ||
               (found[i].way == Way::UNLISTED && (stands_alone(i) || stands_alone(i - 1)));
    };
    const auto border = [&](size_t i) { // before the sign
        if (i == 0)
            return 0;
        return i == found.size() ? read.steps : found[i - 1].to + (found[i].from - found[i - 1].to) / 2;
    };
    bool afterSpace = true;
    for (size_t first = 0, last; first < found.size(); first = last) {
        if (is_space(first)) {
            afterSpace = true;
            last = first + 1;
            continue;
        }
        for (last = first + 1; last < found.size() && !starts_word(last);)
            ++last;
        const bool known = found[last - 1].way >= Way::NUMBER;
        for (size_t i = first; i < last; ++i)
            signs.push_back({found[i].sign, found[i].certainty, border(i), border(i + 1), i == first && afterSpace,
                             known, found[i].to});
        afterSpace = false;
    }
    return signs;
}

} // namespace reading
