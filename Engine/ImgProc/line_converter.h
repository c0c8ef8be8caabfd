// Builds an image from lines as they arrive, in black and white, in grey, or as they are.
#ifndef LINE_CONVERTER_H
#define LINE_CONVERTER_H

#include "ImgProc/line_enlarger.h"
#include "ImgProc/local_thresholds.h"

#include "IMG/grey.h"
#include "img.h"
#include "imgproc.h"

#include <array>
#include <memory>
#include <vector>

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
    int hint = 128; // see LocalThresholds
};

// Failures are thrown as their status; after one, every further call throws it again.
class LineConverter {
public:
    explicit LineConverter(const LineConversion &conversion);
    ~LineConverter();

    void take(const uint8_t *line);
    // The finished image goes to `out`, if there is one.
    void finish(CImage *out);

private:
    // How a line becomes what the next steps work on.
    enum class Input { Keep, Colour, Colour32, Strip32, Palette8, Palette4, Index4, Grey4 };
    struct CloseWriter {
        CImage *image;
        void operator()(LineWriter *writer) const { image->StopWrite(writer); }
    };
    struct Weights { uint32_t first = RedWeight, second = GreenWeight, third = BlueWeight; }; // of a colour's bytes

    void settle(LineConversion &conversion);
    void enlarge(LineConversion &conversion);
    void readPalette(LineConversion &conversion);
    Input chooseInput(const LineConversion &conversion);
    void openImage(const LineConversion &conversion);
    void reportEvery(const LineConversion &conversion);

    const uint8_t *convert(const uint8_t *line);
    void cut(const uint8_t *line);
    void write(const uint8_t *line);
    void writeInterlaced(const uint8_t *line);
    void closeWriter();
    void convertFinished();
    template <class Work>
    void unlessFailed(Work work);

    ZOVERR m_failure = ZOV_OK;
    int m_inputWidth;
    int m_width = 0, m_height = 0, m_depth = 8; // of the lines written before they are cut
    int m_mode, m_laterMode = IMG_CONV_NO;      // while lines arrive, and on the whole image at the end
    bool m_enlargeLater = false;
    int m_threshold, m_brightness;
    uint32_t m_flags, m_layout = 0;
    bool m_greyPlanes = false; // colour planes that the writer adds up to grey
    Input m_input = Input::Keep;
    Weights m_weights;
    std::vector<uint8_t> m_palette; // to put on the finished image
    std::array<uint8_t, 256> m_greys;

    std::unique_ptr<CImage> m_image;
    std::unique_ptr<LineWriter, CloseWriter> m_writer;
    std::unique_ptr<BitmapLock> m_lock; // interlaced pages are written in place
    int m_pass = 0, m_row = 0;

    std::vector<uint8_t> m_converted, m_bits;
    std::unique_ptr<LineEnlarger> m_enlarger;
    std::unique_ptr<LocalThresholds> m_local;

    int m_received = 0, m_written = 0;
    int m_expected = 0, m_reportStep = 0; // 0: no reports
};

#endif
