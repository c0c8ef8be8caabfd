#include "IMF/pdf_library.h"

#include <list>
#include <mutex>

#include "IMF/format_module.h"
#include "Platform/locks.h"
#include "file_state.h"
#include "zovcore.h"

namespace {

struct IdleDocument {
    std::string key;
    HPDF handle;
};

struct Library {
    platform::Mutex mutex;
    enum { UNTRIED, FAILED, READY } state = UNTRIED;
    FormatModule module;
    PdfEntries entries{};
    std::list<IdleDocument> idle; // the last user's first
};

Library &library()
{
    static Library &pdf = *new Library; // threads may still read when the process ends
    return pdf;
}

bool load(Library &pdf)
{
    PdfEntries &e = pdf.entries;
    ZovTrace(TRACE_LINE, "---IMF--- InitPdfRead in\n");
    const auto result = pdf.module.bind("QVPdf.so", {{"PdGetLetters", &e.getLetters},
                                                     {"PdGetFonts", &e.getFonts},
                                                     {"PdGetMatchedFontFile", &e.getMatchedFontFile},
                                                     {"PdIsPDF", &e.isPdf},
                                                     {"PdGetPageCount", &e.getPageCount},
                                                     {"PdOpen", &e.open},
                                                     {"PdClose", &e.close},
                                                     {"PdInit", &e.init},
                                                     {"PdQuit", &e.quit},
                                                     {"K7_DLL_Init", &e.drawInit},
                                                     {"K7_DLL_Passarg", &e.drawArgument},
                                                     {"K7_DLL_Do", &e.drawDo}});
    if (result != FormatModule::BOUND)
        return false;
    const bool isReady = e.init() == 0;
    ZovTrace(TRACE_LINE, "---IMF--- InitPdfRead out\n");
    return isReady;
}

// Names the file and its state; empty for one whose changes nobody notices.
std::string key_of(const std::string &path)
{
    const std::string state = file_state(path);
    return state.empty() || path[0] == '*' ? "" : path + '\n' + state;
}

} // namespace

const PdfEntries &pdf_entries()
{
    Library &pdf = library();
    const std::lock_guard lock(pdf.mutex);
    if (pdf.state == Library::UNTRIED) {
        pdf.state = load(pdf) ? Library::READY : Library::FAILED;
        if (pdf.state == Library::FAILED)
            pdf.module.release();
    }
    if (pdf.state == Library::FAILED)
        throw ZOV_MODULE_LOAD;
    return pdf.entries;
}

void quit_pdf()
{
    ZovTrace(TRACE_LINE, "---IMF--- PdfQuit be\n");
    Library &pdf = library();
    const std::lock_guard lock(pdf.mutex);
    for (const IdleDocument &document : pdf.idle)
        pdf.entries.close(document.handle);
    pdf.idle.clear();
    if (pdf.state == Library::READY)
        pdf.entries.quit();
    pdf.module.release();
    pdf.state = Library::UNTRIED;
    ZovTrace(TRACE_LINE, "---IMF--- PdfQuit ki\n");
}

PdfDocument::PdfDocument(const std::string &path) : key_(key_of(path))
{
    const PdfEntries &entries = pdf_entries();
    Library &pdf = library();
    HPDF replaced = nullptr;
    {
        const std::lock_guard lock(pdf.mutex);
        auto found = pdf.idle.begin();
        while (found != pdf.idle.end() && (key_.empty() || found->key != key_))
            ++found;
        if (found != pdf.idle.end()) {
            handle_ = found->handle;
            pdf.idle.erase(found);
        } else if (!pdf.idle.empty()) {
            replaced = pdf.idle.back().handle;
            pdf.idle.pop_back();
        }
    }
    if (replaced)
        entries.close(replaced);
    if (handle_)
        return;
    if (const int32_t code = entries.open(path.c_str(), &handle_))
        throw tagZOVERR(code);
}

PdfDocument::~PdfDocument()
{
    Library &pdf = library();
    const std::lock_guard lock(pdf.mutex);
    if (pdf.state != Library::READY)
        return; // the module has ended, and its documents with it
    if (key_.empty())
        pdf.entries.close(handle_);
    else
        pdf.idle.push_front({key_, handle_});
}
