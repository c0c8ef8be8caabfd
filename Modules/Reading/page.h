// From the zones of a page to their letters.
//
// recognizer.h brings the zones of a host's image; stamp_words.h reads the stamps among them by themselves. page.cpp goes through the
// zones, and finds out which of several languages is the page's. texts.h makes texts of each zone, whose ink stands in lines; bands.h
// reads a few lines at a time. There, single_lines.cpp throws away what was read without being sure: noise, and scraps of pictures.
// What they need lies in four rooms. Each decides one thing, and includes only those above it:
//
//   lines        Which ink makes a line of text, what underlines it, how it runs, and how large its letters are: lines/lines.h.
//   readers      What stands in the picture of a line: the networks and other readers, the languages, and who drives them:
//                readers/reader.h.
//   print        Which ink belongs to which letter, print/place.h, and how it is printed, with its size, weight and slant,
//                print/measured_lines.h.
//   around_text  What is no letter: the cells of tables, frames, boxes to tick, leaders, drawings. It is taken out of a zone
//                before its lines are found, and put back when they are read: around_text/around_text.h.
//
// Five more put right what was read: spaces, letters, figures, signs, raised. corrections.h is their guide.
#pragma once

#include "print/zones.h"
#include "readers/reader_pool.h"

namespace reading {

// While a page is read it is called every now and then, on the thread that waits. When it answers false the reading ends.
using Watch = std::function<bool(double done)>;

// The reading of a page. It begins at once, while the caller goes on; `ahead`: but other pages go first.
class PageReading {
public:
    // `watch`: while its language is found out.
    PageReading(PageToRead page, std::shared_ptr<ReaderPool> readers, bool ahead, const Watch &watch);
    ~PageReading(); // waits for what is just being read
    PageReading(const PageReading &) = delete;
    PageReading &operator=(const PageReading &) = delete;

    const PageToRead &page() const { return page_; }
    // The zones in the order of the jobs; not complete when it was stopped.
    std::vector<ReadZone> finish(const Watch &watch);

private:
    struct Work;
    const PageToRead page_;
    const std::shared_ptr<ReaderPool> readers_;
    const std::unique_ptr<Work> work_;
};

} // namespace reading
