// Modules of the process, threads, pipes and coroutines.
#pragma once

#include "basalt/Modules.h"
#include "basalt/Pipes.h"
#include "basalt/ThreadMonitor.h"
