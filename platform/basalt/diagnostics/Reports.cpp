/*
 * Makes a DbgReport of each warning and crash call and passes it to deliver, which gives it to the
 * thread's innermost hold or, without one, to the sink that all threads share. The sink copies it
 * to the open captures and to the list of the last 256. When a hold ends, its reports go through
 * deliver again, so nested holds pass them outward one level at a time. The guarded functions
 * report through the same path and then go on with a value inside their domain.
 */
#include "basalt/diagnostics/Reports.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <mutex>
#include <string_view>

#include "basalt/Codes.h"
#include "basalt/Debug.h"
#include "basalt/containers/Immortal.h"
#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/system/Format.h"

// Takes the reports of all threads.
class ReportSink {
 public:
  void add(DbgReport const& report) {
    std::scoped_lock const lock(m_mutex);
    for (DbgReportCapture* capture : m_captures) capture->m_reports.append(report);
    m_last.push_back(report);
    if (m_last.size() > 256) m_last.pop_front();
  }
  Arr<DbgReport> getLast() {
    std::scoped_lock const lock(m_mutex);
    Arr<DbgReport> last;
    for (DbgReport const& report : m_last) last.append(report);
    return last;
  }

  void open(DbgReportCapture* capture) {
    std::scoped_lock const lock(m_mutex);
    m_captures.append(capture);
  }
  void close(DbgReportCapture* capture) {
    std::scoped_lock const lock(m_mutex);
    m_captures.remove(m_captures.find(capture));
  }
  Arr<DbgReport> getCaptured(DbgReportCapture const& capture) {
    std::scoped_lock const lock(m_mutex);
    // Copied under the lock, since other threads may be appending to this array.
    return capture.m_reports;
  }

 private:
  std::mutex m_mutex;
  std::deque<DbgReport> m_last;
  Arr<DbgReportCapture*> m_captures;
};

namespace {

std::atomic<bool> assent = false;
thread_local DbgReportHold* hold = nullptr;  // the innermost one

std::string withoutExtension(std::string_view source) {
  for (std::string_view extension : {".cpp", ".h"})
    if (source.ends_with(extension)) source.remove_suffix(extension.size());
  return std::string(source);
}

// Without a slash, rfind gives npos and npos + 1 wraps to 0, so the whole name stays.
std::string withoutFolders(std::string_view file) { return std::string(file.substr(file.rfind('/') + 1)); }

void print(DbgReport const& report) {
  if (!DebugModes::PrintWarnings.isSet()) return;
  std::string place;
  if (!report.file.empty()) place = report.file + ':' + std::to_string(report.line) + " (" + report.source + "): ";
  dbgOut().printf("%s%s (severity %d)\n", place.c_str(), report.message.c_str(), report.severity);
}

// A report that can't be kept, for want of memory, is lost: the caller goes on in any case.
template <class MakeReport>
void deliver(MakeReport makeReport) noexcept {
  // The report is made inside the try, so that a failure while formatting its text is swallowed
  // too and not only one while storing it.
  try {
    DbgReport const report = makeReport();
    // A held report is neither stored nor printed yet; both wait until the outermost hold lets it
    // go, and never happen if it is dropped.
    if (hold) return hold->add(report);
    getImmortal<ReportSink>().add(report);
    print(report);
  } catch (...) {
  }
}

DbgReport crashReport(std::string const& message) { return {0, "", message, "", "", 10, -1, "", ""}; }

double clampToUnit(double x, char const* what) {
  // Must come first: a NaN would pass through the clamp below unchanged.
  if (!std::isfinite(x)) {
    reportMathProblem(what);
    return 0;
  }
  // An excess within DOUBLE_EPS is clamped silently. A 3 is reported and becomes 1, whose arc
  // cosine is 0.
  if (std::abs(x) > 1 + DOUBLE_EPS) reportMathProblem(what);
  return std::clamp(x, -1.0, 1.0);
}

}

DbgWarnKey const& getDbgWarnDontSuppress() {
  // Initialised at compile time, so warnings during the start-up of other files can already use
  // it.
  static constinit DbgWarnKey const key{""};
  return key;
}

void dbgWarn(int line, char const* source, AString const& message, int severity, DbgWarnKey const& key, int number,
             char const* owner, char const* date, char const* file) {
  // The default key is known by its address, not its name: setting its flag silences nothing.
  if (key.m_suppressed && &key != &getDbgWarnDontSuppress()) return;
  deliver([&] {
    return DbgReport{line,       withoutExtension(source), message.str(), owner, date, severity, number,
                     key.m_name, withoutFolders(file)};
  });
}

void dbgWarnFormatted(char const* file, int line, char const* source, int severity, char const* format, ...) {
  va_list args;
  va_start(args, format);
  // deliver calls the lambda before it returns, so args is still open when the text is formatted.
  deliver([&] {
    return DbgReport{line, withoutExtension(source), formatText(format, args), "", "", severity, -1, "", file};
  });
  va_end(args);
}

void dbgCrash(char const* format, ...) {
  va_list args;
  va_start(args, format);
  deliver([&] { return crashReport(formatText(format, args)); });
  va_end(args);
}

void dbgStop(char const* format, ...) {
  va_list args;
  va_start(args, format);
  // Formatted outside deliver, because the exception needs the text even when the report is lost.
  std::string const message = formatText(format, args);
  va_end(args);
  deliver([&] { return crashReport(message); });
  throw InternalException(FunctionId(), message);
}

void reportMathProblem(char const* what) { dbgWarnFormatted("", 0, "", 8, "Math problem: %s", what); }

bool dbgAssent() { return assent; }

void setDbgAssent(bool on) { assent = on; }

Arr<DbgReport> getLastDbgReports() { return getImmortal<ReportSink>().getLast(); }

DbgReportCapture::DbgReportCapture() { getImmortal<ReportSink>().open(this); }

// This runs before m_reports is destroyed, so the sink can't append to a capture that is gone.
DbgReportCapture::~DbgReportCapture() { getImmortal<ReportSink>().close(this); }

Arr<DbgReport> DbgReportCapture::get() const { return getImmortal<ReportSink>().getCaptured(*this); }

int DbgReportCapture::count(char const* textPart) const {
  Arr<DbgReport> const reports = get();
  return std::count_if(reports.begin(), reports.end(),
                       [&](DbgReport const& report) { return report.message.find(textPart) != std::string::npos; });
}

// Holds form a chain through m_outer, so they must end in reverse order, on the thread that made
// them.
DbgReportHold::DbgReportHold() : m_outer(hold) { hold = this; }

DbgReportHold::~DbgReportHold() {
  // Has to precede the loop: otherwise deliver would append each report to the very array that is
  // being read.
  hold = m_outer;
  for (DbgReport const& report : m_reports) deliver([&] { return report; });
}

double guardedSqrt(double x) {
  if (!std::isfinite(x) || x < -DOUBLE_EPS) {
    reportMathProblem("square root");
    return 0;
  }
  // A value from -DOUBLE_EPS up to 0 gets here unreported and gives 0, where std::sqrt would give
  // NaN for a negative one.
  return x > 0 ? std::sqrt(x) : 0;
}

double guardedAcos(double x) { return std::acos(clampToUnit(x, "arc cosine")); }

double guardedAsin(double x) { return std::asin(clampToUnit(x, "arc sine")); }
