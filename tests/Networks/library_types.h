// What the recognition library hands to its networks, as its versions 5.3 to 5.5 lay it out in memory; it has no public
// header for this.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine_abi.h"

namespace tesseract {

struct StrideMap {
    int32_t count, height, width;
    int32_t steps[3]; // from one to the next of these
    std::vector<int> heights, widths;
};

template <class Value>
struct Array {
    void *functions;
    Value *values;
    Value missing;
    int32_t rows, columns, allocated;
};

class NetworkIO {
public:
    void ResizeToMap(bool inBytes, const StrideMap &map, int depth);
    void WriteTimeStep(int step, const float *values);

    Array<float> floats;
    Array<int8_t> bytes;
    bool inBytes;
    StrideMap map;
};

class TFile {
public:
    size_t FRead(void *buffer, size_t size, size_t count);
    void Rewind();
};

class TransposedArray;
class NetworkScratch;

class QV_EXPORT Network {
public:
    static Network *CreateFromFile(TFile *file);
};

class QV_EXPORT Series {
public:
    void Forward(bool debug, const NetworkIO &input, const TransposedArray *turned, NetworkScratch *scratch,
                 NetworkIO *output);
};

} // namespace tesseract
