// Builds an image from lines as they arrive, in black and white, in grey, or as they are.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "IMG/grey.h"
#include "ImgProc/black_white/line_enlarger.h"
#include "ImgProc/black_white/local_thresholds.h"
#include "ImgProc/black_white/pale_print.h"
#include "img.h"
#include "imgproc.h"

// What arrives and what is to become of it.
struct LineConversion {
    SIZE size; // a height below 1 is not known yet
    SIZE resolution;
    int depth = 8;
    uint32_t flags = 0; // CONV_...
    int mode = IMG_CONV_NO;
    int threshold = 128;
    int brightness = 50;
    int enhancement = IMG_RESENH_NO;
    const uint8_t *palette = nullptr;
    bool progress = false;
    int hint = 128;                    // see LocalThresholds
    bool faintPrint = false;           // see RatingRules
    bool palePrint = false;            // see LocalThresholds
    bool asWhole = false;              // local thresholds wait for the whole page: pale print is found beside black one
    std::vector<uint8_t> grounds = {}; // see LocalThresholds
};

// Failures are thrown as their status; after one, every further call throws it again.
class LineConverter {
public:
    explicit LineConverter(const LineConversion &conversion);
    ~LineConverter();

    void take(const uint8_t *line);
    // The finished image goes to `out`, if there is one.
    void finish(CImage *out);
    // Once finished: the page should be converted again, for faint print.
    bool found_faint_print() const { return local_ && local_->is_faint(); }
    // Once finished: what is dark on the page may be no print, and its print faint.
    bool found_partly_faint_print() const { return local_ && local_->is_partly_faint(); }
    // Once finished: thresholds for another conversion of the page, whose grounds came out in patches. Mostly empty.
    std::vector<uint8_t> grounds() const { return local_ ? local_->better_thresholds() : std::vector<uint8_t>(); }
    // Once finished: what is all over its paper.
    PaperPattern pattern() const { return local_ ? local_->pattern() : PaperPattern(); }
    // Once finished: the cells of a page with pale print.
    std::vector<CutCell> pale_page() const { return local_ ? local_->cells_with_pale_print() : std::vector<CutCell>(); }

private:
    // How a line becomes what the next steps work on.
    enum class Input { Keep, Colour, Colour32, Strip32, Palette8, Palette4, Index4, Grey4 };
    struct CloseWriter {
        CImage *image;
        void operator()(LineWriter *writer) const { image->StopWrite(writer); }
    };
    struct Weights {
        uint32_t first = RED_WEIGHT, second = GREEN_WEIGHT, third = BLUE_WEIGHT;
    }; // of a colour's bytes

    void settle(LineConversion &conversion);
    void enlarge(LineConversion &conversion);
    void read_palette(LineConversion &conversion);
    Input choose_input(const LineConversion &conversion);
    void open_image(const LineConversion &conversion);
    void report_every(const LineConversion &conversion);

    const uint8_t *convert(const uint8_t *line);
    void cut(const uint8_t *line);
    void write(const uint8_t *line);
    void write_interlaced(const uint8_t *line);
    void close_writer();
    void convert_finished();
    template <class Work>
    void unless_failed(Work work);

    ZOVERR failure_ = ZOV_OK;
    int inputWidth_;
    int width_ = 0, height_ = 0, depth_ = 8; // of the lines written before they are cut
    int mode_, laterMode_ = IMG_CONV_NO;     // while lines arrive, and on the whole image at the end
    bool enlargeLater_ = false;
    int threshold_, brightness_;
    uint32_t flags_, layout_ = 0;
    bool greyPlanes_ = false; // colour planes that the writer adds up to grey
    Input input_ = Input::Keep;
    Weights weights_;
    std::vector<uint8_t> palette_; // to put on the finished image
    std::array<uint8_t, 256> greys_;

    std::unique_ptr<CImage> image_;
    std::unique_ptr<LineWriter, CloseWriter> writer_;
    std::unique_ptr<BitmapLock> lock_; // interlaced pages are written in place
    int pass_ = 0, row_ = 0;

    std::vector<uint8_t> converted_, bits_;
    std::unique_ptr<LineEnlarger> enlarger_;
    std::unique_ptr<LocalThresholds> local_;
    std::unique_ptr<PalePrint> pale_; // null while no pale print was seen

    int received_ = 0, written_ = 0;
    int expected_ = 0, reportStep_ = 0; // 0: no reports
};
