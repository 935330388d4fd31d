// Debug modes, dumps, the journal and timers.
#pragma once

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Timers.h"
