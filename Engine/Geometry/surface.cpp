// A photographed page becomes a flat one: both stages of the measurement, the transform that follows from them, and the
// page as it shows it.

#include <memory>

#include "Geometry/angles.h"
#include "Geometry/kept_arrays.h"
#include "Geometry/letter_widths.h"
#include "IMG/answers.h"
#include "geometry.h"
#include "imgproc.h"

namespace {

// Frees what the caller did not ask for, however the search ends.
class Keeper {
public:
    explicit Keeper(IMG3D &record) : record_(record) {}
    ~Keeper()
    {
        int32_t nodes = 0;
        if (!(record_.keep & IMG3D_KEEP_SHAPES))
            drop(record_.shapes, record_.shapeCount);
        if (!(record_.keep & (IMG3D_KEEP_LINES | IMG3D_KEEP_FITTED_LINES)))
            drop(record_.lines, record_.lineCount);
        if (!(record_.keep & IMG3D_KEEP_LETTERS))
            drop(record_.letters, record_.letterCount), drop(record_.nodes, nodes);
        if (!(record_.keep & IMG3D_KEEP_EDGES))
            drop(record_.edges, record_.edgeCount);
    }

private:
    IMG3D &record_;
};

void clear(IMG3D &record)
{
    IMG3D empty{};
    empty.work = record.work, empty.source = record.source, empty.transform = record.transform,
    empty.keep = record.keep;
    record = empty;
}

// A side that leads away from the camera looks shorter than it is. It gets its length back, and the other one keeps its
// scale, so that letters are neither squeezed nor small. `centre` lies where the transform leaves it. Answers how many times
// longer the text lines are than they looked.
double restore_proportions(CTransform &t, const CTPoint &centre, double lens)
{
    const CTMap &m = t.forward;
    struct Unit {
        double seen, real;
    };
    auto unit = [&](double du, double dv, double dw) {
        const double seen = Length({du - centre.x * dw, dv - centre.y * dw});
        return Unit{seen, Length({seen, lens * dw})};
    };
    const Unit across = unit(m.a1, m.b1, m.c1), down = unit(m.a2, m.b2, m.c2);
    const double scale =
        std::min(across.real / across.seen, down.real / down.seen) * (1 + m.c1 * centre.x + m.c2 * centre.y);
    CTransform stretch;
    stretch.Stretch(scale / across.real, scale / down.real, centre.x, centre.y);
    t = t * stretch;
    return across.real / across.seen;
}

// The box of the corrected page; false when it cannot be one.
bool bounds_of_page(const CTransform &t, SIZE size, RECT &box)
{
    const double w = size.cx, h = size.cy;
    const CTMap &m = t.backward;
    auto before_horizon = [&](double u, double v) { return 1 + m.c1 * u + m.c2 * v; };
    double left = DBL_MAX, top = DBL_MAX, right = -DBL_MAX, bottom = -DBL_MAX;
    for (const auto &[u, v] : {std::pair{0.0, 0.0}, {w, 0.0}, {0.0, h}, {w, h}}) {
        double x, y;
        t.UV2XY(u, v, x, y);
        if (!std::isfinite(x) || !std::isfinite(y) || !(before_horizon(u, v) * before_horizon(w / 2, h / 2) > 0))
            return false;
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
    }
    const double width = right - left, height = bottom - top;
    if (std::max(width, height) > 2 * std::max(w, h) || std::min(width, height) < std::floor(std::min(w, h) / 2))
        return false;
    box = {whole(left), whole(top), whole(left) + whole(width), whole(top) + whole(height)};
    return true;
}

// True for a page that was seen from above. Drawing it anew would only cost sharpness, and a sheet that lay crooked on its
// scanner is turned when it is prepared. Edges that lean alike are those of ragged text: a camera makes them meet.
bool lies_flat(const CTransform &t, SIZE size)
{
    constexpr double LEVEL = 0.006, UPRIGHT = 0.025; // slants of letters disturb less than those of lines
    constexpr double CROOKED = 0.05;                 // on a scanner, at most; ragged edges, too
    const double w = size.cx, h = size.cy;
    auto way = [&](double u1, double v1, double u2, double v2) {
        CTVector from, to;
        t.UV2XY(u1, v1, from.x, from.y), t.UV2XY(u2, v2, to.x, to.y);
        return CTVector{to.x - from.x, to.y - from.y};
    };
    CTVector top = way(0, 0, w, 0), bottom = way(0, h, w, h), left = way(0, 0, 0, h), right = way(w, 0, w, h);
    for (int quarter = 0; quarter < 3 && top.x <= std::abs(top.y); ++quarter)
        for (CTVector *side : {&top, &bottom, &left, &right})
            *side = CTVector{side->y, -side->x};
    if (top.x <= 0 || bottom.x <= 0 || left.y <= 0 || right.y <= 0)
        return false;
    const double turn = (top.y / top.x + bottom.y / bottom.x) / 2;
    const double lean = (left.x / left.y + right.x / right.y) / 2;
    return std::abs(turn) <= CROOKED && std::abs(top.y / top.x - turn) <= LEVEL && std::abs(lean + turn) <= CROOKED &&
           std::abs(left.x / left.y - lean) <= UPRIGHT;
}

// Letters that stand below each other as close as in a line look like lines that run down the page. ImageSkewDetect knows
// better, but only of pages that are not too crooked for it.
bool runs_down(CImage &work, double skew)
{
    constexpr double STEEPEST = 0.27; // slope
    if (std::abs(std::tan(PI / 2 - std::abs(skew))) > STEEPEST)
        return true;
    tagPOINT slope{};
    return ImageSkewDetect(&work, IMG_ROTATE_AUTO, &slope) && std::abs(slope.x) > std::abs(slope.y);
}

void fill(CImage &image, uint8_t value)
{
    const BitmapLock lock(&image);
    if (!lock)
        throw failure();
    std::fill_n(lock.bits(), size_t(image.BytesPerLine()) * size_t(image.Height()), value);
}

ZOVERR deskew(CImage &source, CImage &out, IMG3D &record)
{
    const uint16_t depth = source.BitsPerPixel();
    if (depth == 4 || source.IsPalette())
        return RetImgErrorCode(ZOV_IMG_DEPTH);
    CImage work;
    if (depth == 1) {
        if (!work.GetImageArea(&source, nullptr, nullptr, IMG_STRETCH_DELETE))
            return failure();
    } else if (const ZOVERR code = ImgConvert2BW(&source, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &work)) {
        return code;
    }
    CTransform transform, *wanted = record.transform;
    record.work = &work, record.source = &source, record.transform = &transform;
    const ZOVERR code = SearchPosMark(record);
    const bool isMistaken = !code && !record.uncorrected && !record.horizontal && !runs_down(work, record.skew);
    record.work = record.source = nullptr, record.transform = wanted;
    RECT box;
    if (code || record.uncorrected || record.keep)
        return code;
    if (isMistaken || !bounds_of_page(transform, source.Size(), box) || lies_flat(transform, source.Size())) {
        record.uncorrected = 1;
        return ZOV_OK;
    }
    if (wanted)
        *wanted = transform;
    if (!out.Create({box.right - box.left, box.bottom - box.top}, source.Resolution(), depth))
        return failure();
    fill(out, uint8_t(GetDeskewFillValue(&out)));
    return answer(Image3DTransform(source.Handle(), out.Handle(), nullptr, {-box.left, -box.top}, &transform));
}

} // namespace

ZOVERR SearchPosMark(IMG3D &record)
{
    if (const ZOVERR code = need(record.work, record.transform))
        return code;
    clear(record);
    const Keeper keeper(record);
    if (const ZOVERR code = SearchBaseLines(record); code || record.uncorrected)
        return code;
    if (const ZOVERR code = SearchPageEdges(record))
        return code;
    if (record.keep & IMG3D_KEEP_EDGES)
        return ZOV_OK;
    CTransform &t = *record.transform;
    const bool solved = record.uncorrected ? t.Rot3D(record.baseVanishing, record.centre)
                                           : t.Rot3D(record.baseVanishing, record.edgeVanishing, record.centre);
    record.uncorrected = !solved;
    if (!solved)
        return ZOV_OK;
    constexpr double SEEN_ASIDE = 1.002; // by 4 degrees; letters that are narrow without it were printed so
    if (restore_proportions(t, record.centre, LENS * std::max(record.work->Width(), record.work->Height())) <
        SEEN_ASIDE)
        return ZOV_OK;
    return flat([&] {
        CTransform stretch;
        stretch.Stretch(1 / missing_width(record, t), 1, record.centre.x, record.centre.y);
        t = t * stretch;
        return ZOV_OK;
    });
}

ZOVERR Img3DDeskew(CImage *source, CImage *out, IMG3D *record)
{
    if (const ZOVERR code = need(source, out, record))
        return code;
    return flat([&] { return deskew(*source, *out, *record); });
}

ZOVERR Img3DDeskew(HIMG image, HIMG *out)
{
    if (!out)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *out = nullptr;
    return with_image(image, PageUse::READS, [&](CImage &source) -> ZOVERR {
        std::unique_ptr<CImage> page(source.ImageConstructor(source.GetAutoCompress()));
        if (!page)
            return failure();
        IMG3D record{};
        if (const ZOVERR code = Img3DDeskew(&source, page.get(), &record); code || record.uncorrected)
            return code;
        *out = page.release()->Handle();
        return ZOV_OK;
    });
}
