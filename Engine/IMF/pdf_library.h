// The PDF reader module, and the documents that are open in it.
#pragma once

#include <string>

#include "pdfmodule.h"

struct PdfEntries {
    PD_LETTERS_FN *getLetters;
    PD_FONTS_FN *getFonts;
    PD_FONTFILE_FN *getMatchedFontFile;
    PD_COUNT_FN *getPageCount;
    PD_ISPDF_FN *isPdf;
    PD_OPEN_FN *open;
    PD_CLOSE_FN *close;
    PD_START_FN *init, *quit;
    K7_INIT_FN *drawInit;
    K7_ARGUMENT_FN *drawArgument;
    K7_DO_FN *drawDo;
};

// Loads the module at the first call. Throws 199 when it is missing, and from then on until quit_pdf().
const PdfEntries &pdf_entries();
void quit_pdf();

// A document of the caller's own. It stays open behind its user, and whoever asks for the same unchanged file next goes
// on with it: a page's text follows its picture, and one page the other. No more are open than were used at one time.
class PdfDocument {
public:
    explicit PdfDocument(const std::string &path);
    ~PdfDocument();
    PdfDocument(const PdfDocument &) = delete;
    PdfDocument &operator=(const PdfDocument &) = delete;

    HPDF handle() const { return handle_; }

private:
    std::string key_;
    HPDF handle_ = nullptr;
};
