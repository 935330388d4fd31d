// Debug modes, dumps, the journal and timers.
#pragma once

#include "basalt/DebugMode.h"
#include "basalt/DumpContext.h"
#include "basalt/Journal.h"
#include "basalt/Timers.h"
