// Output settings kept for ZovSetDefaults, with copies of their texts: the records point into the module's buffers.
#pragma once

void remember_output_settings();
void restore_output_settings();
