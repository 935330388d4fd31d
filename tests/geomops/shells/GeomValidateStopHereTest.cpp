/*
 * Checks which report geomValidateStopHere makes from a warning type and an optional validation
 * info. The type decides on silence and severity, and the info may add a detail to the general
 * sentence.
 */
#include "geomops/shells/GeomValidateStopHere.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

TEST(GeomValidateStopHere, reportsAsTheTypeSays) {
  std::string const general = "Invalid topology or geometry detected; break in geomValidateStopHere to investigate.";
  GeomValidationInfo valid, nullFace, unreadable;
  nullFace.set(GVI_NULL_FACE, {}, {7});
  // Unlike nullFace it has no index to put into the text, so the detail is left out and that is
  // reported too.
  unreadable.set(GVI_NULL_FACE);
  struct {
    GeomValidateWarnType type;
    GeomValidationInfo const* info;
    std::string message;
    int severity;
  } const cases[] = {
      {GVW_SILENT, &nullFace, "", 0},         {GVW_WARNING, nullptr, general, 5},
      {GVW_WARNING, &valid, general, 5},      {GVW_INFORMATION, &nullFace, general + " m_pFaces[7] is null.", 8},
      {GVW_WARNING, &unreadable, general, 5},
  };
  for (auto const& c : cases) {
    DbgReportCapture reports;
    geomValidateStopHere(c.type, c.info);
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(reports.count("Cannot retrieve detailed validation message."), c.info == &unreadable);
    Arr<DbgReport> const all = reports.get();
    ASSERT_EQ(all.empty(), c.message.empty());
    if (all.empty()) continue;
    // The complaint about the detail comes before the general report, so the last one counts.
    EXPECT_EQ(all.back().message, c.message);
    EXPECT_EQ(all.back().severity, c.severity);
  }
}
