// Reports that may turn out to be of no interest.
#pragma once

#include "basalt/diagnostics/Reports.h"

// Holds back what this thread reports in a scope. It is delivered at the end, in its order, but for what was dropped by then.
// A hold inside another one delivers to that.
class DbgReportHold {
 public:
  DbgReportHold();
  ~DbgReportHold();
  DbgReportHold(DbgReportHold const&) = delete;

  void add(DbgReport const& report) { m_reports.append(report); }
  void drop() { m_reports.clear(); }

 private:
  DbgReportHold* const m_outer;
  Arr<DbgReport> m_reports;
};
