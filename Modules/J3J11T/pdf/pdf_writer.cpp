// Each word is one piece of text, as wide as its ink and on the line that its letters stand on, with the space behind it:
// so it is found, marked and copied where people see it.
//
// The document goes out page by page; no more than one page's pictures are in memory.

#include "pdf_writer.h"

#include <algorithm>
#include <cairo-pdf.h>
#include <cmath>
#include <utility>

#include "document_numbers.h"
#include "imgapi.h"
#include "pdf_blank_font.h"
#include "pdf_fonts.h"
#include "pdf_images.h"
#include "pdf_scan.h"
#include "pictures/stamp_pictures.h"
#include "rects.h"
#include "utf8.h"
#include "words/placed_words.h"
#include "zovfile.h"

namespace {

constexpr double POINTS_PER_INCH = 72;
constexpr int BLACK = 0, WHITE = 0xFFFFFF;

struct FreeImage {
    void operator()(HIMG image) const { ImgFree(image); }
};
using Image = std::unique_ptr<tagZOVIMGSTRUCT, FreeImage>;

class OutputFile {
public:
    explicit OutputFile(const char *name) : code_(ZovOpen(name, ZOV_READ_WRITE_CREATE, &handle_)) {}
    ~OutputFile() { close(); }
    OutputFile(const OutputFile &) = delete;
    OutputFile &operator=(const OutputFile &) = delete;

    static cairo_status_t write(void *file, const unsigned char *data, unsigned int size)
    {
        auto &self = *static_cast<OutputFile *>(file);
        uint32_t done = 0;
        if (self.code_ == ZOV_OK)
            self.code_ = ZovWrite(self.handle_, data, size, &done);
        if (self.code_ == ZOV_OK && done != size)
            self.code_ = ZOV_FILE_WRITE;
        return self.code_ == ZOV_OK ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
    }
    ZOVERR code() const { return code_; }
    ZOVERR close()
    {
        if (const uint32_t handle = std::exchange(handle_, 0)) {
            const ZOVERR closed = ZovClose(handle);
            code_ = code_ == ZOV_OK ? closed : code_;
        }
        return code_;
    }

private:
    uint32_t handle_ = 0;
    ZOVERR code_;
};

class PdfWriter {
public:
    PdfWriter(OutputFile &file, const char *resultFile, PdfKind kind, const OUTDOCUMENT &output,
              const OUTCHARACTER &characters)
        : surface_(cairo_pdf_surface_create_for_stream(OutputFile::write, &file, 1, 1)), resultFile_(resultFile),
          kind_(kind), graphics_(output.RetainGraphics), characters_(characters)
    {
    }

    void add(const PlacedPage &page)
    {
        load_image(page);
        const bool missing = !image_ && wants_pictures(page);
        incomplete_ |= missing;
        start_page(page.header);
        const bool visible = !is_image() || missing;
        if (visible && graphics_)
            draw_ground(page);
        if (visible && graphics_)
            draw_stamps(page);
        if (kind_ != PdfKind::IMAGE || missing) {
            for (const PlacedWord &word : page.words)
                write_word(word, visible && !(graphics_ && is_of_stamp(word, page)));
        }
        if (is_image() && image_) {
            const AtmPage &done = page.header;
            const bool asScanned = done.rotation == IMG_ROTATE_NO && !done.slope && !done.inversion;
            Surface file = asScanned ? picture_of_file(image_.get()) : nullptr;
            if (file)
                paint(file, {0, 0, width_, height_});
            else
                paint_page();
        } else if (image_) {
            for (const RECT &picture : graphics_ ? page.pictures : std::vector<RECT>())
                paint_area(picture);
            if (kind_ == PdfKind::SUBSTITUTES)
                cover_suspects(page);
        }
        cairo_show_page(context_);
        cairo_destroy(std::exchange(context_, nullptr));
        image_.reset();
        panels_.clear();
    }

    // 2575 when something is missing.
    ZOVERR finish()
    {
        cairo_surface_finish(surface_.get());
        const cairo_status_t status = cairo_surface_status(surface_.get());
        return status == CAIRO_STATUS_NO_MEMORY ? ZOV_NO_MEMORY
               : status != CAIRO_STATUS_SUCCESS ? ZOV_FILE_WRITE
               : incomplete_                    ? ZOV_TXT_PICTURE
                                                : ZOV_OK;
    }

    ~PdfWriter()
    {
        if (context_)
            cairo_destroy(context_);
    }
    PdfWriter(const PdfWriter &) = delete;
    PdfWriter &operator=(const PdfWriter &) = delete;

private:
    bool is_image() const { return kind_ == PdfKind::IMAGE_ON_TEXT || kind_ == PdfKind::IMAGE; }

    bool wants_pictures(const PlacedPage &page) const { return is_image() || (graphics_ && !page.pictures.empty()); }

    void load_image(const PlacedPage &page)
    {
        image_.reset();
        const auto suspect = [](const PlacedWord &word) { return word.suspect; };
        const bool wanted = wants_pictures(page) || (kind_ == PdfKind::SUBSTITUTES &&
                                                     std::any_of(page.words.begin(), page.words.end(), suspect));
        HIMG image = nullptr;
        if (wanted && AtmLoadImage(page.header, resultFile_, retained_depth(graphics_), &image, is_image()) == ZOV_OK)
            image_.reset(image);
    }

    // Lengths are pixels from here on. Faxes have fewer lines to the inch than pixels in a line.
    void start_page(const AtmPage &header)
    {
        IMG_INFO info{};
        if (image_)
            ImgGetInfo(image_.get(), &info);
        const double across = std::max(header.resolution, 1);
        const double stretched = // a scan in a PDF file was recognised in square pixels
            image_ ? double(header.height) * info.width / (double(header.width) * info.height) : 1;
        const double down = info.xres > 0 && info.yres > 0 ? across * info.yres / info.xres * stretched : across;
        width_ = header.width;
        height_ = header.height;
        const double wide = paper_length(width_, across), high = paper_length(height_, down);
        pixelsPerPoint_ = height_ / high;
        pixelsPerPointAcross_ = width_ / wide;
        cairo_pdf_surface_set_size(surface_.get(), wide, high);
        context_ = cairo_create(surface_.get());
        cairo_scale(context_, wide / width_, high / height_);
        cairo_font_options_t *const options = cairo_font_options_create();
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_set_font_options(context_, options);
        cairo_font_options_destroy(options);
    }

    // In whole points where a picture fills the page and its resolution stays the same: what lies beyond the last whole point is cut
    // off, and with it the last pixels.
    double paper_length(int pixels, double resolution) const
    {
        const double points = pixels * POINTS_PER_INCH / resolution, whole = std::max(std::round(points), 1.0);
        return is_image() && std::lround(pixels * POINTS_PER_INCH / whole) == std::lround(resolution) ? whole : points;
    }

    void set_color(int color)
    {
        cairo_set_source_rgb(context_, (color >> 16) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0);
    }

    void fill(const RECT &area)
    {
        constexpr int THINNEST = 1; // pixels
        cairo_rectangle(context_, area.left, area.top, std::max<int>(Width(area), THINNEST),
                        std::max<int>(Height(area), THINNEST));
        cairo_fill(context_);
    }

    // Panels and ruling lines: what stands between them is a table only with them.
    void draw_ground(const PlacedPage &page)
    {
        for (const Panel &panel : page.panels) {
            set_color(panel.color);
            fill(panel.rect);
        }
        set_color(BLACK);
        for (const RECT &rule : page.rules)
            fill(rule);
        panels_ = page.panels;
    }

    void draw_stamps(const PlacedPage &page)
    {
        for (const PlacedStamp &stamp : page.stamps) {
            const std::shared_ptr<CImage> ink = stamp_of_page(page.header, resultFile_, stamp.place, image_.get());
            paint(ink ? picture_of(ink->Handle(), nullptr) : nullptr, stamp.place);
        }
    }

    // The picture of the stamp shows it.
    static bool is_of_stamp(const PlacedWord &word, const PlacedPage &page)
    {
        return std::any_of(page.stamps.begin(), page.stamps.end(),
                           [&](const PlacedStamp &stamp) { return stamp.zone == word.zone; });
    }

    int color_on_panel(const PlacedWord &word) const
    {
        const bool dark = std::any_of(panels_.begin(), panels_.end(), [&word](const Panel &panel) {
            return panel.white && Contains(panel.rect, word.box);
        });
        return dark ? WHITE : BLACK;
    }

    FontStyle style_of(const PlacedWord &word) const
    {
        const char *family = characters_.FontNames[word.fontName];
        return {family && *family ? family : "sans-serif", word.bold && characters_.RetainBold,
                word.italic && characters_.RetainItalic};
    }

    // Letters of one colour together.
    void show_colored(const PlacedWord &word)
    {
        for (size_t i = 0; i < word.text.size();) {
            const int color = word.colors[i];
            std::string part;
            for (; i < word.text.size() && word.colors[i] == color; ++i)
                append_utf8(part, word.text[i]);
            if (i == word.text.size() && !word.divided)
                part += ' ';
            const double on = color & 8 ? 1 : 0.5;
            cairo_set_source_rgb(context_, color & 4 ? on : 0, color & 2 ? on : 0, color & 1 ? on : 0);
            cairo_show_text(context_, part.c_str());
        }
        set_color(BLACK);
    }

    // Of a point: nobody sees where hidden text stands, and its numbers would fill as much of the file as its letters.
    static double in_quarters(double pixels, double pixelsPerPoint)
    {
        return std::max(std::round(4 * pixels / pixelsPerPoint), 1.0) / 4 * pixelsPerPoint;
    }

    void write_word(const PlacedWord &word, bool visible)
    {
        std::string text;
        for (const char16_t character : word.text)
            append_utf8(text, character);
        const PdfFont &font = visible ? fonts_.font_for(style_of(word), word.text) : blank_font();
        const double natural = font.width(text), width = word.box.right - word.box.left;
        if (text.empty() || natural <= 0)
            return;
        constexpr double WIDEST = 2; // more comes from ink beside the word that was taken for its last letter
        // No print is so narrow, only the text of a code in its place. Programs that search a PDF file take two of its equal
        // letters for one when they stand closer than a tenth of their height.
        constexpr double TALLEST = 2.5;
        const double points = word.size ? word.size : (word.box.bottom - word.box.top) / pixelsPerPoint_,
                     wide = width / natural, asPrinted = std::max(points, 1.0) * pixelsPerPoint_,
                     high = word.text.size() > 1 ? std::min(asPrinted, TALLEST * wide) : asPrinted;
        cairo_matrix_t size;
        cairo_matrix_init_scale(
            &size, visible ? std::min(wide, WIDEST * high) : in_quarters(wide, pixelsPerPointAcross_), high);
        cairo_set_font_face(context_, font.face());
        cairo_set_font_matrix(context_, &size);
        if (visible)
            cairo_move_to(context_, word.box.left, word.baseline);
        else
            cairo_move_to(context_, in_quarters(word.box.left, pixelsPerPointAcross_),
                          in_quarters(word.baseline, pixelsPerPoint_));
        set_color(visible ? color_on_panel(word) : BLACK);
        if (visible && !word.colors.empty())
            show_colored(word);
        else
            cairo_show_text(context_, (text + (word.divided ? "" : " ")).c_str());
        if (visible && word.underlined && characters_.RetainUnderline) {
            const double thickness = points * pixelsPerPoint_ / 20;
            cairo_rectangle(context_, word.box.left, word.baseline + 2 * thickness, width, thickness);
            cairo_fill(context_);
        }
    }

    void paint(const Surface &picture, const RECT &area)
    {
        if (!picture) {
            incomplete_ = true;
            return;
        }
        cairo_save(context_);
        cairo_translate(context_, area.left, area.top);
        cairo_scale(context_, area.right - area.left, area.bottom - area.top);
        cairo_set_source_surface(context_, picture.get(), 0, 0);
        cairo_pattern_set_filter(cairo_get_source(context_), CAIRO_FILTER_FAST); // as scanned, not smoothed
        cairo_paint(context_);
        cairo_restore(context_);
    }

    // A scan in a PDF file may have other pixels than the page that was recognised.
    void paint_page()
    {
        IMG_INFO info{};
        if (ImgGetInfo(image_.get(), &info) != ZOV_OK)
            return;
        cairo_save(context_);
        cairo_scale(context_, double(width_) / info.width, double(height_) / info.height);
        const Scan scan = scan_of(image_.get());
        paint(scan.picture, {0, 0, info.width, info.height});
        for (const RECT &place : scan.others)
            paint(picture_of(image_.get(), &place), place);
        cairo_restore(context_);
    }

    void paint_area(const RECT &area)
    {
        const RECT inside = Intersect(area, {0, 0, width_, height_});
        if (!Empty(inside))
            paint(picture_of(image_.get(), &inside), inside);
    }

    void cover_suspects(const PlacedPage &page)
    {
        constexpr int MARGIN = 2; // pixels
        for (const PlacedWord &word : page.words) {
            const RECT &box = word.box;
            if (word.suspect)
                paint_area({box.left - MARGIN, box.top - MARGIN, box.right + MARGIN, box.bottom + MARGIN});
        }
    }

    const Surface surface_;
    const char *const resultFile_;
    const PdfKind kind_;
    const int graphics_;
    const OUTCHARACTER &characters_;
    PdfFonts fonts_;
    Image image_; // the page's
    std::vector<Panel> panels_;
    cairo_t *context_ = nullptr;
    int width_ = 0, height_ = 0;
    double pixelsPerPoint_ = 1, pixelsPerPointAcross_ = 1;
    bool incomplete_ = false;
};

} // namespace

ZOVERR write_pdf(const char *resultFile, const char *original, const char *name, PdfKind kind, CONV_PROGRESS progress,
                 const OUTDOCUMENT &output, const OUTCHARACTER &characters)
{
    OutputFile file(name);
    if (file.code() != ZOV_OK)
        return file.code();
    PdfWriter writer(file, original, kind, output, characters);
    PlacedPages pages(resultFile);
    for (PlacedPage page; pages.read(page);) {
        writer.add(page);
        if (progress && progress(pages.percent()))
            return ZOV_STOPPED;
    }
    const ZOVERR written = writer.finish(), closed = file.close();
    return closed != ZOV_OK ? closed : written;
}
