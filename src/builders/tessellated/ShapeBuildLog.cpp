#include "builders/tessellated/ShapeBuildLog.h"

#include <array>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "TessShapeUtils";

std::atomic<int> ShapeBuildLog::s_buildCounter = 0;
std::atomic<int> ShapeBuildLog::s_logCounter = 0;

void recordBuildIssue(BuildIssueDetail const& detail, ShellBuildLog* log, Arr<TessellatedBuildIssue>* counters) {
  if (log) log->m_details.append(detail);
  if (!counters) return;
  if (detail.m_type < counters->size()) {
    TessellatedBuildIssue& issue = (*counters)[detail.m_type];
    issue.setNumberEncountered(issue.getNumberEncountered() + 1);
    return;
  }
  A_WARN(8, "Badly set set issues. Not critical.");
  if (log) log->m_details.append(BuildIssueDetail(TessellatedBuildIssueType::InternalLightError, {}));
}

void initShapeBuildLog(ShapeBuildLog& log, int numFaceSets) {
  if (numFaceSets < 0) {
    A_WARN(8, "Abused by bad arguments");
    numFaceSets = 0;
  }
  log.m_shellLogs = Arr<ShellBuildLog>(numFaceSets);
  log.m_simpleValidity = -1;
  log.m_debugValidity = -1;
  log.m_chopStatus = 0;
  log.m_chopCodeCount = 0;
  log.m_chopIssues.clear();
  log.m_inputFaces = 0;
}

ShellBuildLog* getShellBuildLog(ShapeBuildLog& log, int faceSetIndex) {
  if (faceSetIndex < 0 || faceSetIndex >= log.m_shellLogs.size()) return A_FAIL(nullptr, 8, "Abused by bad arguments");
  return &log.m_shellLogs[faceSetIndex];
}

void setChopValidity(ShapeBuildLog& log, int status, int result, Arr<int> const& codes) {
  log.m_chopStatus = status;
  log.m_chopResult = result;
  log.m_chopCodeCount = codes.size();
  log.m_chopIssues.clear();
  if (codes.size() == 1) {
    if (codes[0] != 0) log.m_chopIssues.append({codes[0], 1});
    return;
  }
  std::array<int, 51> counts{};
  for (int const code : codes)
    if (code >= 0 && code < static_cast<int>(counts.size())) ++counts[code];
  for (int code = 1; code < static_cast<int>(counts.size()); ++code)
    if (counts[code] > 0) log.m_chopIssues.append({code, counts[code]});
}
