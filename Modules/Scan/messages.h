// What the module and its program say to each other. Both are built together.
//
// A question and an answer each go over a socket as a record that `size` bytes of text follow. Every question has one
// answer, but for SCAN: its first answer brings a Shape, and each further one says in `value` how many bytes of the
// page lie in the next slot of the ring. The module says EMPTIED for each slot that it has done with. An empty answer,
// or a failure, ends the page.
#pragma once

#include <cstdint>

enum class Ask : uint32_t {
    OPEN,       // a device by its name, or the first one that is connected; brings its name
    NEXT,       // the name of the one after it in the list of all
    OPTION,     // "name=value", as people write it
    SET,        // parameter, value
    GET,        // parameter
    CAPABILITY, // its number
    MAKER,
    MODEL,
    FEEDER, // draws the next sheet in
    SCAN,
    EMPTIED, // these two have no answer, and mean nothing once the page has ended
    STOP,
    CLOSE // the last one
};

struct Question {
    Ask what;
    uint32_t id, value, size;
};

struct Answer {
    uint32_t code, detail; // as in VSCSTATUS; the text of a failure is what the device says, a line end, and what about
    uint32_t value, size;
};

struct Shape {
    uint32_t width, lineBytes, lines, depth, samples, resolution;
};
