// Reads 1-bit lines in the codings of fax machines.
//
// A line is a list of changes: the pixels at which the colour turns, from white to black at even places. Coding in two
// dimensions tells how far the changes lie from those of the line above; most lie exactly below, so they are copied in
// groups. Pixels are painted from the list at the end of a line.
//
// Group 3 data marks the beginning of every line. After a bad line the decoder looks for the next mark, so that only
// the damaged line is lost.
#pragma once

#include <vector>

#include "IMF/bit_input.h"
#include "IMF/fax_changes.h"

class FaxDecoder {
public:
    struct Coding {
        bool twoDimensional = false;
        bool lineKinds = false;  // a bit before each line tells whether it is (Group 3 in two dimensions)
        bool lineEnds = false;   // a line end stands before every line
        bool pageEnd = false;    // a line end closes the page (Group 4)
        bool wholeBytes = false; // every line begins at a byte
        bool lowFirst = false;   // the lowest bit of a byte comes first
        int tolerated = 0;       // bad lines in a row that are no failure
        bool exact = false;      // lines that are too long, go on where they are full, or have a stray end are bad
    };

    FaxDecoder(CODEC_READ read, void *context, int32_t width, const Coding &coding);

    // See CG3G4::DecodeBuffer. Behind the last line other data may follow at once.
    ZOVERR line(uint8_t *out, bool isLast = false);
    void restart();
    bool ran_out() const { return input_.overrun(input_.window); } // the data ended without an end mark

private:
    using Window = BitInput::Window;
    enum Outcome { Good, Bad, PageEnd, OtherMode };

    Outcome read_line();
    bool is_exact(bool isLast);
    Outcome read_marks(bool &oneDimensional);
    Outcome pass_stray_mark(bool &oneDimensional);
    // These go on behind pixel x, -1 at the beginning of a line.
    Outcome read_runs(Window &w, int32_t &x);
    Outcome read_changes(Window &w, int32_t &x);
    Outcome read_pixels(Window &w, int32_t &x);
    Outcome read_other_mode(Window &w, int32_t x);
    int32_t read_run(Window &w, bool black);
    int32_t skip_zeros(Window &w);
    void finish_line();
    void paint(const FaxChanges &line);

    BitInput input_;
    const int32_t width_;
    const Coding coding_;
    FaxChanges line_, above_;
    std::vector<uint64_t> pixels_; // of the last good line
    int badLines_ = 0;             // in a row
    bool isTooLong_ = false;
    int32_t exactLines_ = 0, otherLines_ = 0;
    bool marked_ = false;                   // the data has line ends
    bool pixelMode_ = false;                // the stream holds pixels as they are
    int32_t whiteLeft_ = 0, blackLeft_ = 0; // of a group of such pixels that began in the line before
};

// Of a TIFF file: its tags Compression and T4Options.
FaxDecoder::Coding tiff_coding(int32_t compression, int32_t options);
