// The third engine: far weaker than the others, but none of their kind, and so a witness where these two disagree.
#include "engine.h"
#include "program_reader.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
GLIMROK_ENTRIES(DECLARE)

namespace {

reading::Engine &engine()
{
    static reading::Engine &own = *new reading::Engine(glimmrok::PROGRAM, glimmrok::program_reader);
    return own;
}

} // namespace

ZOVERR GlimrokInit() { return glimmrok::has_program() ? engine().start() : ZOV_MODULE_LOAD; }
ZOVERR GlimrokQuit() { return engine().stop(); }

ZOVERR GlimrokRec(HIMG image, HCHK, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                  uint8_t)
{
    return engine().read(image, statistics, progress, deliver);
}
