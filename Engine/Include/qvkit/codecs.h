/* Codecs of image files: objects that pull compressed bytes from their user, or push them to him, through callbacks.
 *
 * CG3G4 codes 1-bit lines the way fax machines do, in four forms; a set bit is black.
 */
#ifndef CODECS_H
#define CODECS_H

#include "zovtypes.h"

/* Fills the buffer with up to `size` bytes and answers how many came; 0: there is no more. */
typedef int32_t (*CODEC_READ)(void *context, uint8_t *buffer, int32_t size);
/* Takes `size` bytes and answers how many were written. */
typedef int32_t (*CODEC_WRITE)(void *context, const uint8_t *data, int32_t size);

#ifdef __cplusplus

#include <memory>

class QV_EXPORT CDecodeBase {
public:
    CDecodeBase() = default;
    CDecodeBase(const CDecodeBase &) {}
    CDecodeBase &operator=(const CDecodeBase &) { return *this; }
    virtual ~CDecodeBase() = default;
};

class FaxDecoder;
class FaxEncoder;

class QV_EXPORT CG3G4 : public CDecodeBase {
public:
    CG3G4();
    ~CG3G4() override;

    /* compression: 2 runs only, lines begin at a byte; 3 Group 3, with options 1 two-dimensional and 4 filled up so
     * that line ends close a byte; any other Group 4. fillOrder 1: the highest bit of a byte comes first, 2: the
     * lowest. `lines` is not looked at. */
    ZOVERR DecodeInit(CODEC_READ read, void *context, int32_t width, int32_t compression, int32_t options,
                      int32_t fillOrder, int32_t lines);
    /* k below 0: Group 4, 0: Group 3 in one dimension, above: in two. eofb: a line end closes the data. Up to
     * `tolerated` bad lines in a row are handed out: of the first what could be read, then white ones. */
    ZOVERR DecodeInit2(CODEC_READ read, void *context, int32_t width, int32_t k, int32_t eolPerLine, int32_t fillBits,
                       int32_t eofb, int32_t tolerated);
    /* The next line, (width + 7) / 8 bytes. 512: no more data; 521: a bad line; 780: the end of the coded page. */
    ZOVERR DecodeBuffer(uint8_t *line);

    /* The data goes on in another strip. */
    void Reset();

    /* FF_TIFHU, FF_TIFG31, FF_TIFG32 or FF_TIFG4. */
    ZOVERR EncodeInit(CODEC_WRITE write, void *context, int32_t width, int32_t format);
    ZOVERR EncodeBuffer(const uint8_t *line);
    ZOVERR EncodeEnd(int32_t *bytes);

private:
    CG3G4(const CG3G4 &) = delete;
    CG3G4 &operator=(const CG3G4 &) = delete;

    std::unique_ptr<FaxDecoder> decoder_;
    std::unique_ptr<FaxEncoder> encoder_;
};

#endif
#endif
