// How CurveLoop::trimCurvesToNbrs makes the curves of a loop meet.
#pragma once

#include "pictor/curves/Tolerances.h"

class GCurve;

// Gives the lines that bridge gaps their tags.
class GapTagHelper {
 public:
  virtual ~GapTagHelper() = default;
  // The jogs of a call are numbered from the options' start tag.
  virtual int getJogTag(GCurve* jog, int number, int tagBefore, int tagAfter) = 0;
};

class TrimCurvesOptions {
 public:
  explicit TrimCurvesOptions(TessEpsCntrl const& tols) : m_tessEpsCntrl(tols) {}

  // Bridges what can't be made to meet with a line, a jog.
  TrimCurvesOptions& connectNonInt() { return set(m_connectNonInt, true); }
  // Refuses crossings outside a curve and farther than the near tolerance from its end.
  TrimCurvesOptions& addJogsIfNotWithin() { return set(m_addJogsIfNotWithin, true); }
  // Accepts them all the same between perpendicular lines.
  TrimCurvesOptions& alwaysIntersectPerpLines() { return set(m_alwaysIntersectPerpLines, true); }
  TrimCurvesOptions& doNotRemoveShortCurves() { return set(m_removeShortCurves, false); }
  // 1e-9 in place of the vertex and the short-curve tolerance.
  TrimCurvesOptions& useDoubleEps() { return set(m_useDoubleEps, true); }
  TrimCurvesOptions& doNotRemoveOverlaps() { return set(m_removeOverlaps, false); }
  // Tolerates gaps and curves below the short-curve tolerance.
  TrimCurvesOptions& allowShortGaps() { return set(m_allowShortGaps, true); }
  // Also trims the last curve of an open loop against the first.
  TrimCurvesOptions& enforceClosedLoop() { return set(m_enforceClosedLoop, true); }
  TrimCurvesOptions& gapTagHelper(GapTagHelper* helper) { return set(m_pGapTagHelper, helper); }
  TrimCurvesOptions& startJogTag(int tag) { return set(m_startJogTag, tag); }
  // The near tolerance, as a multiple of the gap or, unless that is positive, as a length.
  TrimCurvesOptions& allowedJogsOverGaps(double factor) { return set(m_allowedJogsOverGaps, factor); }
  TrimCurvesOptions& absAllowedJogsOverGaps(double length) { return set(m_absAllowedJogsOverGaps, length); }
  TrimCurvesOptions& setPreferPntsWithinCurveBounds(bool prefer) { return set(m_preferPntsWithinCurveBounds, prefer); }
  // Looks for a crossing also between parallel ends, and beyond the ends of splines.
  TrimCurvesOptions& set_bPreferIntersectionBeforeAddJog(bool prefer) {
    return set(m_bPreferIntersectionBeforeAddJog, prefer);
  }
  // Curves that run back beside each other cross only within both of them: beyond, that may be miles away.
  TrimCurvesOptions& boundTurns() { return set(m_boundTurns, true); }

  TessEpsCntrl m_tessEpsCntrl;
  bool m_connectNonInt = false;
  bool m_addJogsIfNotWithin = false;
  bool m_alwaysIntersectPerpLines = false;
  bool m_removeShortCurves = true;
  bool m_useDoubleEps = false;
  bool m_removeOverlaps = true;
  bool m_allowShortGaps = false;
  bool m_enforceClosedLoop = false;
  GapTagHelper* m_pGapTagHelper = nullptr;  // the caller's
  int m_startJogTag = 0;
  double m_allowedJogsOverGaps = -1;
  double m_absAllowedJogsOverGaps = -1;
  bool m_preferPntsWithinCurveBounds = false;
  bool m_bPreferIntersectionBeforeAddJog = false;
  bool m_boundTurns = false;

 private:
  template <class T>
  TrimCurvesOptions& set(T& member, T value) {
    member = value;
    return *this;
  }
};
