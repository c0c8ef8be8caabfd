// Whether a processor fault was left to a debugger: nobody is hurried any more then.
#pragma once

bool fault_seen();
