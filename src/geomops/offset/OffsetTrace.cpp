#include "geomops/offset/OffsetTrace.h"

#include <cstdarg>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/Format.h"

static char const A_SOURCE[] = "GeometryUtil";

static DebugModes::DebugMode const s_debugOffsetFaces("DebugOffsetFaces", 5, "");

void traceOffset(char const* format, ...) {
  if (!s_debugOffsetFaces.isSet()) return;
  va_list args;
  va_start(args, format);
  std::string const text = formatText(format, args);
  va_end(args);
  dbgPrintf("%s", text.c_str());
}

Err exitWithError(Err err) {
  if (err && s_debugOffsetFaces.isSet()) {
    traceOffset("Exiting with error\n");
    A_WARN(8, "Exiting with error");
  }
  return err;
}
