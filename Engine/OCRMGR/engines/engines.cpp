// One object for each engine and each room that the manager drives.
#include "OCRMGR/engines/engines.h"

namespace {

struct Engines {
    OCore core;
    ODecomp decomp;
    OSpell spell;
    OAtmTxt output;
    OVoter voter;
    OTovan page;
    OGlimrok third;
    ODot dot;
    OPirra zoning;
    OBar barcode;
    OOmr omr;
    OIcr handprint;
    OIcr2 handprint2;
    OBraille braille;
    OMatrix matrix;
    O2DBar barcode2d;
    OAsian asian;
};

// Never destroyed: a thread that was let go may still be inside one.
Engines &engines()
{
    static Engines &all = *new Engines;
    return all;
}

} // namespace

OCore &core_module() { return engines().core; }
ODecomp &decomp_module() { return engines().decomp; }
OSpell &spell_module() { return engines().spell; }
OAtmTxt &output_module() { return engines().output; }
OVoter &voter_module() { return engines().voter; }
OTovan &page_module() { return engines().page; }
OGlimrok &third_module() { return engines().third; }
ODot &dot_module() { return engines().dot; }
OPirra &zoning_module() { return engines().zoning; }
OAsian &asian_module() { return engines().asian; }

OModule *engine_of(int32_t module)
{
    Engines &all = engines();
    switch (module) {
    case RM_MTX: return &all.page;
    case RM_KEL: return &all.core;
    case RM_DOT: return &all.dot;
    case RM_BAR: return &all.barcode;
    case RM_OMR: return &all.omr;
    case RM_HNR: return &all.handprint;
    case RM_RER: return &all.handprint2;
    case RM_BRA: return &all.braille;
    case RM_MAT: return &all.matrix;
    case RM_SEA: return &all.barcode2d;
    case RM_GLK: return &all.third;
    case RM_ASN: return &all.asian;
    default: return nullptr;
    }
}

OModule *module_object(int32_t module)
{
    Engines &all = engines();
    switch (module) {
    case 11: return &all.voter;
    case 13: return &all.asian;
    case 14: return &all.voter;
    default: return engine_of(module);
    }
}
