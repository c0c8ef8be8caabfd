#include "corrections.h"

#include <algorithm>
#include <string_view>

#include "figures/figures.h"
#include "letters/letters.h"
#include "raised/raised.h"
#include "signs/signs.h"
#include "spaces/spaces.h"
#include "utf8.h"

namespace reading {

namespace {

// When a correction runs. A zone may take a few characters only, and other corrections would bring in more.
bool always(const LineRead &) { return true; }
bool all_letters(const LineRead &line) { return !is_limited(line.allowed); }
bool all_letters_in_black(const LineRead &line) { return all_letters(line) && line.shades.empty(); }
bool signs(const LineRead &line) { return allows_signs(line.allowed); }
// All of these are among the characters of the zone.
template <char32_t... CHARACTERS>
bool takes(const LineRead &line)
{
    const auto is_allowed = [&](char32_t character) {
        std::string text;
        append_utf8(text, character);
        return line.allowed.find(text) != line.allowed.npos;
    };
    return line.allowed.empty() || (is_allowed(CHARACTERS) && ...);
}
bool has_no_thin_spaces(const LineRead &line)
{
    constexpr std::string_view WITH_THEM[] = {"fra", "rus", "ukr", "bel", "bul"};
    return std::ranges::none_of(
        WITH_THEM, [&](std::string_view language) { return line.languages.find(language) != line.languages.npos; });
}

struct LineCorrection {
    bool (*when)(const LineRead &);
    void (*run)(LineRead &);
};

constexpr LineCorrection OF_A_LINE[] = {
    // Letters that are missing come first, so that all others see whole words.
    {all_letters, [](LineRead &l) { join_doubled_letters(l.letters, l.ink, l.blobs); }},
    {all_letters, [](LineRead &l) { read_halved_figures(l.letters, l.ink, l.blobs, l.read_figures); }},
    {all_letters, [](LineRead &l) { read_repeated_letters(l.letters, l.ink, l.blobs); }},
    {all_letters, [](LineRead &l) { read_overlooked_stops(l.letters, l.ink, l.blobs, l.read_figures); }},
    {all_letters, [](LineRead &l) { read_stops_taken_for_figures(l.letters, l.read_figures); }},
    {all_letters, [](LineRead &l) { read_kerned_apostrophes(l.letters, l.ink, l.blobs); }},
    {all_letters, [](LineRead &l) { join_serifs(l.letters); }},
    {all_letters_in_black, [](LineRead &l) { read_faint_tails(l.letters); }},
    // From here on words are known (startsWord).
    {always, [](LineRead &l) { correct_spaces(l.letters, l.ink, l.blobs); }},
    {signs, [](LineRead &l) { read_list_sign(l.letters, l.ink, l.blobs); }},
    {all_letters, [](LineRead &l) { correct_brackets(l.letters); }},
    {takes<U'\u2022'>, [](LineRead &l) { mark_bullets(l.letters); }},
    {takes<U'-'>, [](LineRead &l) { read_flat_bars_as_dashes(l.letters); }},
    {always, [](LineRead &l) { join_quotation_marks(l.letters); }},
    {takes<U'\u201E'>, [](LineRead &l) { read_low_quotation_marks(l.letters); }},
    {takes<U'.'>, [](LineRead &l) { read_short_hyphens_as_points(l.letters); }},
    {takes<U'^'>, [](LineRead &l) { read_carets(l.letters); }},
    {takes<U'c'>, [](LineRead &l) { read_open_letters(l.letters); }},
    {takes<U'\u00A3'>, [](LineRead &l) { read_pounds(l.letters); }},
    {takes<U'$'>, [](LineRead &l) { read_dollars(l.letters); }},
    {takes<U'\u00A7'>, [](LineRead &l) { read_paragraph_signs(l.letters); }},
    {takes<U'S', U'5'>, [](LineRead &l) { read_false_paragraph_signs(l.letters); }},
    {takes<U'\u2013'>, [](LineRead &l) { tell_dashes(l.letters); }},
    {takes<U'\u00B1'>, [](LineRead &l) { mark_plus_minus(l.letters); }},
    {takes<U'\u00D7'>, [](LineRead &l) { read_times(l.letters); }},
    {takes<U'l'>, [](LineRead &l) { read_even_strokes(l.letters); }},
    {takes<U'l'>, [](LineRead &l) { read_litres(l.letters); }},
    {takes<U'I'>, [](LineRead &l) { read_bars_as_letters(l.letters); }},
    {takes<U'I'>, [](LineRead &l) { read_small_numerals(l.letters); }},
    {takes<U'I'>, [](LineRead &l) { read_numerals(l.letters); }},
    {takes<U'I'>, [](LineRead &l) { read_inner_capitals(l.letters); }},
    {takes<U'I'>, [](LineRead &l) { read_lone_capitals(l.letters); }},
    {takes<U'I'>, [](LineRead &l) { read_first_capitals(l.letters); }},
    {takes<U'1'>, [](LineRead &l) { read_unopened_brackets(l.letters); }},
    {takes<U'1'>, [](LineRead &l) { read_flags_as_ones(l.letters); }},
    {takes<U'1'>, [](LineRead &l) { read_narrow_letters_as_zeros(l.letters); }},
    {takes<U'1'>, [](LineRead &l) { read_numbers_beside_plus_minus(l.letters); }},
    {takes<U'1'>, [](LineRead &l) { read_figures_in_words(l.letters); }},
    {has_no_thin_spaces, [](LineRead &l) { join_thin_spaces(l.letters); }},
    {always, [](LineRead &l) { correct_address_signs(l.letters, l.allowed); }},
    {all_letters, [](LineRead &l) { read_name_initials(l.letters); }},
    {all_letters, [](LineRead &l) { read_colons_between_figures(l.letters); }},
    // Then what is told beside letters that are right.
    {takes<U'_'>, [](LineRead &l) { read_underscores(l.letters, l.page); }},
    {all_letters, [](LineRead &l) { correct_accents(l.letters, l.languages); }},
    {all_letters, [](LineRead &l) { read_fractions(l.letters, l.ink, l.blobs, l.read_figures, l.read_part); }},
    {always, [](LineRead &l) { doubt_signs_without_ring(l.letters); }},
    {all_letters, [](LineRead &l) { read_lowered_figures(l.letters, l.ink, l.blobs, l.read_figures); }},
    {all_letters, [](LineRead &l) { read_raised_marks(l.letters, l.read_figures); }},
    {all_letters, [](LineRead &l) { read_raised_endings(l.letters, l.ink, l.blobs, l.read_letters); }},
    {all_letters, [](LineRead &l) { read_raised_cents(l.letters, l.ink, l.blobs, l.read_letters); }},
    {all_letters, [](LineRead &l) { read_exponents(l.letters, l.ink, l.blobs, l.read_figures); }},
    {all_letters, [](LineRead &l) { read_low_capitals(l.letters); }},
    {all_letters, [](LineRead &l) { correct_units(l.letters); }},
    {all_letters, [](LineRead &l) { doubt_figures_beside_overlooked_ink(l.letters, l.ink, l.blobs); }},
};

constexpr void (*OF_A_PAGE[])(const PageToRead &, std::vector<ReadZone> &) = {
    read_faint_points,
    compare_currencies,
    read_codes_behind_amounts,
    read_unit_prices,
    [](const PageToRead &, std::vector<ReadZone> &zones) { join_typewritten_cells(zones); },
    [](const PageToRead &page, std::vector<ReadZone> &zones) { read_old_figures(page.jobs, zones); },
    read_faded_fours,
    correct_figures,
    read_touching_figures,
    read_signs_of_page,
    correct_doubtful_letters,
    read_doubtful_figures,
    compare_commas,
    read_lost_tails,
    read_listed_initials,
    read_level_points,
    [](const PageToRead &, std::vector<ReadZone> &zones) { correct_decimal_points(zones); },
    read_list_pictures,
};

} // namespace

void correct_line(LineRead &line)
{
    for (const LineCorrection &correction : OF_A_LINE)
        if (correction.when(line))
            correction.run(line);
}

void correct_page(const PageToRead &page, std::vector<ReadZone> &zones)
{
    for (const auto correct : OF_A_PAGE)
        correct(page, zones);
}

} // namespace reading
