#include "corrections.h"

#include <algorithm>
#include <string_view>

#include "chr.h"
#include "figures/figures.h"
#include "letters/letters.h"
#include "raised/raised.h"
#include "signs/signs.h"
#include "spaces/spaces.h"
#include "utf8.h"
#include "watched_corrections.h"

namespace reading {

namespace {

// When a correction runs. A zone may take a few characters only, and other corrections would bring in more.
bool always(const LineRead &) { return true; }
bool all_letters(const LineRead &line) { return !is_limited(line.allowed); }
// Also where the zone passes over points and commas.
bool all_but_signs(const LineRead &line) { return !lacks_any_of(line.allowed, LETTERS_AND_DIGITS); }
bool all_letters_in_black(const LineRead &line) { return all_letters(line) && line.shades.empty(); }
bool signs(const LineRead &line) { return allows_signs(line.allowed); }
bool is_allowed(const LineRead &line, char32_t character)
{
    if (line.allowed.empty())
        return true;
    std::string text;
    append_utf8(text, character);
    return line.allowed.find(text) != line.allowed.npos;
}
// A zone that takes all letters also takes those that are signs in other languages, as \u03A9.
bool is_allowed_sign(const LineRead &line, char32_t sign)
{
    return ChrIsAlpha(U2I(char16_t(sign))) || is_allowed(line, sign);
}
// All of these are among the characters of the zone.
template <char32_t... CHARACTERS>
bool takes(const LineRead &line)
{
    return (is_allowed(line, CHARACTERS) && ...);
}
bool has_no_thin_spaces(const LineRead &line)
{
    constexpr std::string_view WITH_THEM[] = {"fra", "rus", "ukr", "bel", "bul"};
    return std::ranges::none_of(
        WITH_THEM, [&](std::string_view language) { return line.languages.find(language) != line.languages.npos; });
}

// A correction is known by the name of its function.
constexpr std::string_view name_of(std::string_view call) { return call.substr(0, call.find('(')); }

struct LineCorrection {
    bool (*when)(const LineRead &);
    std::string_view name;
    void (*run)(LineRead &);
};
#define ON_LINE(call) name_of(#call), [](LineRead &l) { call; }

constexpr LineCorrection OF_A_LINE[] = {
    // Letters that are missing come first, so that all others see whole words.
    {all_letters, ON_LINE(read_unknown_signs(
                      l.letters, l.ink, l.blobs, l.page, l.shades, l.knows,
                      [&](char32_t sign) { return is_allowed_sign(l, sign); }, l.read_rest))},
    {all_but_signs, ON_LINE(join_doubled_letters(l.letters, l.ink, l.blobs))},
    {all_but_signs, ON_LINE(read_halved_figures(l.letters, l.ink, l.blobs, l.read_figures))},
    {all_but_signs, ON_LINE(read_repeated_letters(l.letters, l.ink, l.blobs, l.page, l.shades))},
    {all_letters, ON_LINE(read_overlooked_stops(l.letters, l.ink, l.blobs, l.read_figures))},
    {all_letters, ON_LINE(read_stops_taken_for_figures(l.letters, l.read_figures))},
    {all_letters, ON_LINE(read_overlooked_dashes(l.letters, l.ink, l.blobs))},
    {all_letters, ON_LINE(read_kerned_apostrophes(l.letters, l.ink, l.blobs))},
    {all_but_signs, ON_LINE(join_serifs(l.letters))},
    {all_letters_in_black, ON_LINE(read_faint_tails(l.letters))},
    // From here on words are known (startsWord).
    {always, ON_LINE(correct_spaces(l.letters, l.ink, l.blobs))},
    {signs, ON_LINE(read_list_sign(l.letters, l.ink, l.blobs))},
    {all_letters, ON_LINE(correct_brackets(l.letters))},
    {takes<U'\u2022'>, ON_LINE(mark_bullets(l.letters))},
    {takes<U'-'>, ON_LINE(read_flat_bars_as_dashes(l.letters))},
    {always, ON_LINE(join_quotation_marks(l.letters))},
    {takes<U'.'>, ON_LINE(read_short_hyphens_as_points(l.letters))},
    {takes<U'^'>, ON_LINE(read_carets(l.letters))},
    {takes<U'c'>, ON_LINE(read_open_letters(l.letters))},
    {takes<U'\u00A3'>, ON_LINE(read_pounds(l.letters))},
    {takes<U'$'>, ON_LINE(read_dollars(l.letters))},
    {takes<U'\u2013'>, ON_LINE(tell_dashes(l.letters))},
    {takes<U'\u00D7'>, ON_LINE(read_times(l.letters))},
    {takes<U'l'>, ON_LINE(read_even_strokes(l.letters))},
    {takes<U'l'>, ON_LINE(read_litres(l.letters))},
    {takes<U'i', U'v', U'x'>, ON_LINE(read_small_numerals(l.letters))},
    {takes<U'I'>, ON_LINE(read_inner_capitals(l.letters))},
    {has_no_thin_spaces, ON_LINE(join_thin_spaces(l.letters))},
    {always, ON_LINE(correct_address_signs(l.letters, l.allowed))},
    {all_letters, ON_LINE(read_colons_between_figures(l.letters))},
    // Then what is told beside letters that are right.
    {takes<U'_'>, ON_LINE(read_underscores(l.letters, l.page))},
    {all_but_signs, ON_LINE(correct_accents(l.letters, l.languages))},
    {all_letters, ON_LINE(read_fractions(l.letters, l.ink, l.blobs, l.read_figures, l.read_part))},
    {always, ON_LINE(doubt_signs_without_ring(l.letters))},
    {all_letters, ON_LINE(read_lowered_figures(l.letters, l.ink, l.blobs, l.read_figures))},
    {all_letters, ON_LINE(read_raised_marks(l.letters, l.read_figures))},
    {all_letters, ON_LINE(read_raised_endings(l.letters, l.ink, l.blobs, l.read_letters))},
    {all_letters, ON_LINE(read_raised_cents(l.letters, l.ink, l.blobs, l.read_letters))},
    {all_letters, ON_LINE(read_exponents(l.letters, l.ink, l.blobs, l.read_figures))},
    {all_but_signs, ON_LINE(read_low_capitals(l.letters))},
    {all_letters, ON_LINE(correct_units(l.letters))},
    {all_letters, ON_LINE(doubt_figures_beside_overlooked_ink(l.letters, l.ink, l.blobs))},
};

struct PageCorrection {
    std::string_view name;
    void (*run)(const PageToRead &, std::vector<ReadZone> &);
};
#define ON_PAGE(call)                                                                                                  \
    name_of(#call), []([[maybe_unused]] const PageToRead &page, std::vector<ReadZone> &zones) { call; }

constexpr PageCorrection OF_A_PAGE[] = {
    {ON_PAGE(read_faint_points(page, zones))},
    {ON_PAGE(compare_currencies(page, zones))},
    {ON_PAGE(read_unit_prices(page, zones))},
    {ON_PAGE(join_typewritten_cells(zones))},
    {ON_PAGE(read_old_figures(page.jobs, zones))},
    {ON_PAGE(read_faded_fours(page, zones))},
    {ON_PAGE(correct_figures(page, zones))},
    {ON_PAGE(read_touching_figures(page, zones))},
    {ON_PAGE(read_lookalikes(page, zones))},
    {ON_PAGE(correct_doubtful_letters(page, zones))},
    {ON_PAGE(read_doubtful_figures(page, zones))},
    {ON_PAGE(compare_commas(page, zones))},
    {ON_PAGE(read_lost_tails(page, zones))},
    {ON_PAGE(read_level_points(page, zones))},
    {ON_PAGE(correct_decimal_points(zones))},
    {ON_PAGE(read_list_pictures(page, zones))},
};

// Watched only in programs that have the functions for it. `whole` is what the letters belong to.
template <class Letters, class Whole>
void run(std::string_view name, const Letters &letters, const Whole &whole, auto correct)
{
    if (!correction_runs)
        return correct();
    if (!correction_runs(name))
        return;
    const Letters before = letters;
    correct();
    correction_ran(name, before, whole);
}

} // namespace

void correct_line(LineRead &line)
{
    for (const LineCorrection &correction : OF_A_LINE)
        if (correction.when(line))
            run(correction.name, line.letters, line, [&] { correction.run(line); });
}

void correct_page(const PageToRead &page, std::vector<ReadZone> &zones)
{
    for (const PageCorrection &correction : OF_A_PAGE)
        run(correction.name, zones, zones, [&] { correction.run(page, zones); });
}

} // namespace reading
