/*
 * Turns a validation finding into a debug warning. Silent findings return at once; for the others
 * the fixed message is extended by the details of the record, and a failure to fetch these doesn't
 * stop the report. Warnings go out at level 5, information at level 8, and other types produce no
 * final report.
 */
#include "geomops/shells/GeomValidateStopHere.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "GeometryUtil";

void geomValidateStopHere(GeomValidateWarnType type, GeomValidationInfo const* info) {
  if (type == GVW_SILENT) return;

  AString message = "Invalid topology or geometry detected; break in geomValidateStopHere to investigate.";
  AString details;
  if (info && info->getErrorMessage(details)) {
    A_WARN(8, "Cannot retrieve detailed validation message.");
  } else if (!details.isEmpty()) {
    message += AString(" ") + details;
  }
  if (type == GVW_WARNING || type == GVW_INFORMATION) {
    dbgWarn(__LINE__, A_SOURCE, message, type == GVW_WARNING ? 5 : 8);
  }
}
