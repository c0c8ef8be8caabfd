// Which class reads a type of file, and which writes a format.

#include "IMF/awd_file.h"
#include "IMF/bmp_file.h"
#include "IMF/fax_file.h"
#include "IMF/formats.h"
#include "IMF/gif_file.h"
#include "IMF/jpeg_file.h"
#include "IMF/orb_file.h"
#include "IMF/pcx_file.h"
#include "IMF/pdf_file.h"
#include "IMF/png_file.h"
#include "IMF/simple_file.h"
#include "IMF/tiff_reader.h"
#include "IMF/tiff_writer.h"
#include "IMF/vedn_file.h"

namespace {

// path: empty for a file that the caller has opened.
std::unique_ptr<ImageReader> make_reader(ByteFile file, int32_t type, const std::string &path)
{
    switch (type) {
    case FT_TIFF: return std::make_unique<TiffReader>(std::move(file));
    case FT_PCX: return std::make_unique<PcxReader>(std::move(file));
    case FT_DCX: return std::make_unique<DcxReader>(std::move(file));
    case FT_SIMPLE: return std::make_unique<SimpleReader>(std::move(file));
    case FT_BMP: return std::make_unique<BmpReader>(std::move(file));
    case FT_JPEG: return std::make_unique<JpegReader>(std::move(file));
    case FT_FAX: return std::make_unique<FaxFileReader>(std::move(file));
    case FT_PNG: return std::make_unique<PngReader>(std::move(file));
    case FT_GIF: return std::make_unique<GifReader>(std::move(file));
    case FT_VEDN: return std::make_unique<VednReader>(std::move(file));
    case FT_AWD: return std::make_unique<AwdReader>(std::move(file), path);
    case FT_ORB: return std::make_unique<OrbReader>(std::move(file), path);
    case FT_PDF: return std::make_unique<PdfReader>(std::move(file), path);
    default: throw ZOV_IMF_TYPE;
    }
}

} // namespace

std::unique_ptr<ImageReader> open_reader(const std::string &path, int32_t type)
{
    ByteFile file(path, ZOV_READ);
    if ((type & 0xFFFF) == FT_DETECT) {
        try {
            type = detect_type(file);
        } catch (tagZOVERR code) {
            if (code != ZOV_IMF_FORMAT)
                throw;
            try {
                return std::make_unique<AwdReader>(std::move(file), path);
            } catch (tagZOVERR) {
                throw ZOV_IMF_TYPE; // nothing is damaged: it is no image file
            }
        }
    }
    return make_reader(std::move(file), type, path);
}

std::unique_ptr<ImageReader> open_reader(ByteFile file, int32_t type)
{
    if ((type & 0xFFFF) == FT_DETECT)
        type = detect_type(file);
    return make_reader(std::move(file), type, "");
}

std::unique_ptr<ImageWriter> make_writer(ByteFile file, int32_t format)
{
    if (is_tiff(format))
        return std::make_unique<TiffWriter>(std::move(file));
    switch (format) {
    case FF_PCX: return std::make_unique<PcxWriter>(std::move(file));
    case FF_DCX: return std::make_unique<DcxWriter>(std::move(file));
    case FF_SIMPLE: return std::make_unique<SimpleWriter>(std::move(file));
    case FF_BMP_NO:
    case FF_BMP_RLE8:
    case FF_BMP_RLE4: return std::make_unique<BmpWriter>(std::move(file));
    case FF_JPG_SUPERB:
    case FF_JPG_GOOD:
    case FF_JPG_LOW: return std::make_unique<JpegWriter>(std::move(file));
    case FF_PNG: return std::make_unique<PngWriter>(std::move(file));
    case FF_GIF: return std::make_unique<GifWriter>(std::move(file));
    case FF_ORB1:
    case FF_ORB2:
    case FF_ORB3: return std::make_unique<OrbWriter>(std::move(file));
    default: throw ZOV_IMF_TYPE;
    }
}
