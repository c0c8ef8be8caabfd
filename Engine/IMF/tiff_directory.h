// The structure of TIFF files: a chain of directories, one for each page, each a list of tags.
#pragma once

#include <vector>

#include "IMF/byte_file.h"

enum TiffTag : uint16_t {
    TagSubfileType = 254,
    TagWidth = 256,
    TagHeight = 257,
    TagBitsPerSample = 258,
    TagCompression = 259,
    TagPhotometric = 262,
    TagFillOrder = 266,
    TagDescription = 270,
    TagStripOffsets = 273,
    TagOrientation = 274,
    TagSamplesPerPixel = 277,
    TagRowsPerStrip = 278,
    TagStripByteCounts = 279,
    TagXResolution = 282,
    TagYResolution = 283,
    TagPlanar = 284,
    TagT4Options = 292,
    TagResolutionUnit = 296,
    TagPredictor = 317,
    TagColorMap = 320,
    TagSubIfds = 330,
    TagJpegTables = 347,
    TagJpegProcess = 512,
    TagJpegData = 513,
    TagJpegLength = 514,
    TagImageLayer = 34732
};

enum TiffType : uint16_t { TiffByte = 1, TiffAscii = 2, TiffShort = 3, TiffLong = 4, TiffRational = 5 };

// The values of one tag, in a file of either byte order.
struct TiffEntry {
    uint16_t tag = 0, type = 0;
    uint32_t count = 0;
    uint32_t position = 0; // of the first value

    bool operator==(const TiffEntry &) const = default;
};

class TiffDirectory {
public:
    // Throws 512 when the entries do not lie in the file.
    TiffDirectory(ByteFile &file, bool highFirst, uint32_t position);

    const TiffEntry *find(TiffTag tag) const;
    // The first value, or `missing`.
    uint32_t value(TiffTag tag, uint32_t missing) const;
    // At most `most` values; fewer when the file ends.
    std::vector<uint32_t> values(const TiffEntry &entry, size_t most) const;
    std::vector<uint8_t> bytes(const TiffEntry &entry, size_t most) const;
    double rational(TiffTag tag) const; // 0 when there is none

private:
    ByteFile &file_;
    const bool highFirst_;
    std::vector<TiffEntry> entries_;
};

// Where the directories lie and which four bytes lead to each.
struct TiffChain {
    // Follows it to its end, or to as many pages as are wanted. Throws 524 for a file that is no TIFF.
    explicit TiffChain(ByteFile &file, size_t wanted = SIZE_MAX);

    bool highFirst = false;
    std::vector<uint32_t> directories;
    std::vector<uint32_t> links; // one more, unless the chain is broken: the last one holds 0
    bool broken = false;         // it leads out of the file, or back into itself
    bool cut = false;            // the file ends before the next page's directory

    uint32_t read_link(ByteFile &file, uint32_t position) const;
    void write_link(ByteFile &file, uint32_t position, uint32_t directory) const;
};

// Pages of layers, or in codings that only their own reader knows.
bool has_layers(ByteFile &file);
