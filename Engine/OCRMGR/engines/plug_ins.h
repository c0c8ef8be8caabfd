// Engines and image filters of other makers (plugin_abi.h), as the registry of the machine names them.
#pragma once

#include "OCRMGR/reading/page_job.h"

// At the start of the manager: tries all that are registered, and lists those that start.
void scan_plug_ins();
void forget_plug_ins();

bool has_plug_in_zones(const CImage &image);
// Each reads the zones that name it. Answers the first failure, or the code with which the host stopped one.
ZOVERR run_plug_ins(CImage &image, PageJob &page, STATISTIC &statistics);
