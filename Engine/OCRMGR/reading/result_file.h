// The result file that a page is written to when the host names none.
#pragma once

void forget_temporary_result();
