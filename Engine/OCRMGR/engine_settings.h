// The settings of single engines.
#pragma once

void reset_engine_settings();
