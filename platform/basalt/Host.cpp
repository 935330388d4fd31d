/*
 * Holds the host's answer to import and export messages behind one mutex: setAnswer replaces it,
 * and logMessage asks it whether to go on. Point cloud filters are made here as plane filters and
 * recognised again by their dynamic type.
 */
#include "basalt/Host.h"

#include <mutex>

DebugModes::DebugMode const DebugModes::ZQPBRepBuilderValidateAll("ZQPBRepBuilderValidateAll", 2,
                                                                  "Check all that the builder of solids is given.");

namespace {
using Answer = std::function<bool(int, int, bool)>;

struct Log {
  std::mutex m_mutex;
  Answer m_answer;
};

Log& log() {
  static Log instance;
  return instance;
}
}

void DataExchangeLogWrapper::setAnswer(Answer f) {
  std::scoped_lock lock(log().m_mutex);
  log().m_answer = std::move(f);
}

bool DataExchangeLogWrapper::logMessage(int message, int severity, bool flag) {
  // The copy is called after the lock is released, so an answer may itself log or call setAnswer
  // without deadlock.
  Answer answer;
  {
    std::scoped_lock lock(log().m_mutex);
    answer = log().m_answer;
  }
  return !answer || answer(message, severity, flag);
}

bool SystemHooks::inMiddleOfCrashProtection() { return false; }

// Point clouds

Owner<PointCloudFilter> PointCloudFilter::createMultiPlaneFilter(Arr<SimplePlane> const& planes, int count) {
  return Owner<PointCloudFilter>(new MultiPlaneFilter(planes, count));
}

// Null for another kind of filter; otherwise the result is f itself and lives no longer than f.
MultiPlaneFilter const* PointCloudFilter::extractMultiPlaneFilter_(PointCloudFilter const& f) {
  return dynamic_cast<MultiPlaneFilter const*>(&f);
}
