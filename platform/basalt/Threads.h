// Modules of the process, threads, pipes and coroutines.
#pragma once

#include "basalt/system/Modules.h"
#include "basalt/system/Pipes.h"
#include "basalt/system/ThreadMonitor.h"
