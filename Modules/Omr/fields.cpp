// Frames of four straight lines are found one by one, which cells need, as they share their sides. Any other outline is found
// by the fields that nobody has marked.
#include "fields.h"

#include "frames.h"
#include "pale_ink.h"

namespace zones {
namespace {

// In a long cell a mark is no larger than in a square one.
int room_of(const Place &cell)
{
    constexpr int LONG = 3; // halves of the shorter side
    const int side = std::min(cell.width, cell.height), other = std::max(cell.width, cell.height);
    return side * std::min(other, side * LONG / 2);
}

std::vector<Field> find_framed(const Zone &zone)
{
    std::vector<Field> fields;
    for (const std::vector<Frame> &row : find_frames(zone, FrameShape::SQUARE))
        for (const Frame &box : row)
            fields.push_back({box.outer, box.inner, nullptr, room_of(box.inner)});
    return fields;
}

int area_of(const std::vector<Field> &fields)
{
    int area = 0;
    for (const Field &field : fields)
        area += field.outer.width * field.outer.height;
    return area;
}

bool has_room_for_two(const Zone &zone, const Place &field)
{
    return pixGetWidth(zone.ink.get()) >= 2 * field.width || pixGetHeight(zone.ink.get()) >= 2 * field.height;
}

Place around(const Place &place) { return {place.left - 1, place.top - 1, place.width + 2, place.height + 2}; }

// Round ones look like frames.
void drop_letters(std::vector<Field> &framed, const Zone &zone, const Place &size)
{
    const std::vector<Blob> blobs = framed.empty() ? std::vector<Blob>() : find_blobs(zone.ink.get());
    std::erase_if(framed, [&](const Field &field) {
        const Place &place = field.outer;
        const bool isSmall = 3 * place.width * place.height < 2 * size.width * size.height;
        return isSmall || (!stands_free(place, blobs, zone.resolution) &&
                           !(is_alike(place, size) && is_square(clip(zone.ink.get(), around(place)).get())));
    });
}

// Those of a size, where there is none yet.
void add_missing(std::vector<Field> &fields, std::vector<Field> &&others, const Place &size)
{
    const size_t found = fields.size();
    for (Field &other : others)
        if (is_alike(other.outer, size) &&
            std::none_of(fields.begin(), fields.begin() + ptrdiff_t(found),
                         [&](const Field &field) { return overlap(field.outer, other.outer); }))
            fields.push_back(std::move(other));
}

// A zone may hold several questions, and their fields differ. A single ring is a zero.
void add_other_sizes(std::vector<Field> &fields, const Zone &zone, std::vector<Outline> &&untouched, Place known)
{
    const int least = known.width * known.height / 2;
    for (;;) {
        std::erase_if(untouched, [&](const Outline &outline) {
            const Place &place = outline.place;
            return is_alike(place, known) || place.width * place.height < least ||
                   std::any_of(fields.begin(), fields.end(),
                               [&](const Field &field) { return overlap(field.outer, place); });
        });
        const std::optional<Outline> next = usual_of(untouched);
        if (!next)
            return;
        known = next->place;
        if (std::count_if(untouched.begin(), untouched.end(),
                          [&](const Outline &outline) { return is_alike(outline.place, known); }) > 1)
            add_missing(fields, find_fields(zone, *next), known);
    }
}

} // namespace

// Of all zones: in one of them, somebody may have marked every field.
const std::optional<Outline> &FieldFinder::usual()
{
    if (isKnown_)
        return usual_;
    isKnown_ = true;
    uint32_t counts[3] = {};
    std::vector<Outline> untouched;
    const auto ignore = [](const LETTER *) { return ZOV_OK; };
    read(RM_OMR, {FM_OMR}, page_, counts, nullptr, ignore, [&](const Zone &zone) {
        std::vector<Outline> own = find_untouched(zone);
        if (own.empty())
            if (const Zone pale = pale_twin(zone); pale.ink)
                own = find_untouched(pale);
        std::move(own.begin(), own.end(), std::back_inserter(untouched));
        return Lines();
    });
    usual_ = usual_of(untouched);
    return usual_;
}

std::vector<Field> FieldFinder::find_all(const Zone &zone)
{
    std::vector<Field> framed = find_framed(zone);
    if (framed.size() == 1 && !has_room_for_two(zone, framed[0].outer) &&
        is_square(clip(zone.ink.get(), framed[0].outer).get()))
        return framed;
    std::vector<Outline> untouched = find_untouched(zone);
    const std::optional<Outline> own = usual_of(untouched), &outline = own ? own : usual();
    if (!outline)
        return framed;
    drop_letters(framed, zone, outline->place);
    std::vector<Field> fields = find_fields(zone, *outline);
    if (own)
        add_other_sizes(fields, zone, std::move(untouched), own->place);
    if (2 * area_of(framed) > 3 * area_of(fields)) // a table, and something round in a cell
        return framed;
    add_missing(fields, std::move(framed), outline->place);
    return fields;
}

std::vector<std::vector<Field>> FieldFinder::find(const Zone &zone, const Zone &pale)
{
    std::vector<Field> fields = find_all(zone);
    if (pale.ink && (fields.empty() || has_room_for_two(zone, fields[0].outer)))
        if (std::vector<Field> others = find_all(pale); area_of(others) > area_of(fields))
            fields = std::move(others);
    return in_rows(std::move(fields), [](const Field &field) { return field.outer; });
}

} // namespace zones
