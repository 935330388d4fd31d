// How a set of planar loops is checked and oriented, and how problems are told.
#pragma once

#include "basalt/Containers.h"

// Rules by which crossing curves are searched. Older sketches keep theirs.
class CheckAndFlipCurveLoopsVersion {
 public:
  CheckAndFlipCurveLoopsVersion() = default;  // the newest
  // Null stands for the newest.
  static Owner<CheckAndFlipCurveLoopsVersion> getCheckAndFlipCurveLoopsVersionForSketch(int sketchVersion);
  int getVersion() const { return m_version; }

 private:
  explicit CheckAndFlipCurveLoopsVersion(int version) : m_version(version) {}
  int m_version = 3;
};

class CheckAndFlipCurveLoopsOptions {
 public:
  explicit CheckAndFlipCurveLoopsOptions(CheckAndFlipCurveLoopsVersion const* version = nullptr) {
    setVersion(version);
  }
  void setDefaultOptions() { *this = CheckAndFlipCurveLoopsOptions(); }

  bool getFlipLoops() const { return m_flipLoops; }
  bool getAllowOpenLoops() const { return m_allowOpenLoops; }
  bool getUseOldIntersectors() const { return m_useOldIntersectors; }
  bool getDoNotCheckForSelfIntersections() const { return m_doNotCheckForSelfIntersections; }
  bool getDisallowNestedLoops() const { return m_disallowNestedLoops; }
  bool getCheckDegen() const { return m_checkDegen; }
  bool getDoInHouseAccuracyCheck() const { return m_doInHouseAccuracyCheck; }
  CheckAndFlipCurveLoopsVersion getCheckAndFlipCurveLoopsVersion() const { return m_version; }

  CheckAndFlipCurveLoopsOptions& setFlipLoops(bool on) { return set(m_flipLoops, on); }
  CheckAndFlipCurveLoopsOptions& setAllowOpenLoops(bool on) { return set(m_allowOpenLoops, on); }
  CheckAndFlipCurveLoopsOptions& setUseOldIntersectors(bool on) { return set(m_useOldIntersectors, on); }
  CheckAndFlipCurveLoopsOptions& setDoNotCheckForSelfIntersections(bool on) {
    return set(m_doNotCheckForSelfIntersections, on);
  }
  CheckAndFlipCurveLoopsOptions& setDisallowNestedLoops(bool on) { return set(m_disallowNestedLoops, on); }
  CheckAndFlipCurveLoopsOptions& setCheckDegen(bool on) { return set(m_checkDegen, on); }
  CheckAndFlipCurveLoopsOptions& setDoInHouseAccuracyCheck(bool on) { return set(m_doInHouseAccuracyCheck, on); }
  // Null: the newest.
  CheckAndFlipCurveLoopsOptions& setVersion(CheckAndFlipCurveLoopsVersion const* version) {
    return set(m_version, version ? *version : CheckAndFlipCurveLoopsVersion());
  }

 private:
  template <class T>
  CheckAndFlipCurveLoopsOptions& set(T& field, T value) {
    field = value;
    return *this;
  }

  bool m_flipLoops = true;
  bool m_allowOpenLoops = false;
  bool m_useOldIntersectors = false;
  bool m_doNotCheckForSelfIntersections = false;
  bool m_disallowNestedLoops = false;
  bool m_checkDegen = true;
  bool m_doInHouseAccuracyCheck = true;
  CheckAndFlipCurveLoopsVersion m_version;
};

// A curve or an edge at fault, or one of its ends.
struct GeomRefData {
  int m_tag = -1;
  int m_end = 2;  // 0: the start, 1: the end, 2: the whole
  bool m_hasPoint = false;
  double m_point[3] = {0, 0, 0};
};
