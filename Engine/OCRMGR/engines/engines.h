// The module objects of the process.
#pragma once

#include "OCRMGR/engines/asian_module.h"
#include "OCRMGR/engines/barcode2d_module.h"
#include "OCRMGR/engines/core_module.h"
#include "OCRMGR/engines/inner_modules.h"
#include "OCRMGR/engines/partner_modules.h"
#include "OCRMGR/engines/zone_engines.h"

OCore &core_module();
ODecomp &decomp_module();
OSpell &spell_module();
OAtmTxt &output_module();
OVoter &voter_module();
OTovan &page_module();
OGlimrok &third_module();
ODot &dot_module();
OPirra &zoning_module();
OAsian &asian_module();

// The engine behind a recognition module (RM_MTX to RM_ASN), null for the votes.
OModule *engine_of(int32_t recognitionModule);
