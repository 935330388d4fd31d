/*
 * Keeps the number of the creasing rules in use. A number outside the known range draws a warning
 * and gives way to the most recent one.
 */
#include "Triangulation/creasing/AutoCreasingVersion.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "AutoCreasingVersion";

void AutoCreasingVersion::setVersion(int version) {
  m_version = version;
  if (version >= 0 && version <= MOST_RECENT) return;
  A_WARN(8, "Invalid version number for AutoCreasingVersion::setVersion; using most recent version.");
  setToMostRecentVersion();
}
