// Lines and arcs with splines: only the spline is cut into chords, which the line or arc crosses exactly.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveKind.h"
#include "curves/CurveSpans.h"
#include "curves/crossings/CoplanarLineAndArc.h"
#include "curves/crossings/CurveContacts.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/LinesIntersect3d.h"
#include "curves/distance/LineSegments.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// A chord of the spline, or a run of them, drawn out beyond the spline's ends where its bounds don't count.
struct Chord {
  double const* ends[2];
  double length;
  double extension;  // at both ends
  double stray;      // how far the run may be from the straight way

  XYZ getMiddle() const { return (XYZ(ends[0]) + XYZ(ends[1])) * 0.5; }
  double getRadius() const { return length / 2 + extension + stray; }
};

// Crossings of one chord: parameters on the line or arc, and how far along the chord.
struct ChordCrossings {
  Arr<double> params, places;
};

class CrossingLine {
 public:
  CrossingLine(GLine const& line, bool withinBounds, double tol)
      : m_line(line), m_withinBounds(withinBounds), m_tol(tol) {
    m_range[0] = withinBounds ? line.getEndParam(0) : -UNSET_DOUBLE;
    m_range[1] = withinBounds ? line.getEndParam(1) : UNSET_DOUBLE;
  }

  bool mayReach(Chord const& chord) const {
    XYZ const fromOrigin = chord.getMiddle() - XYZ(m_line.getOrigin()), dir(m_line.getVec());
    double const nearest = std::clamp(vecDot(fromOrigin, dir), m_range[0], m_range[1]);
    return (fromOrigin - dir * nearest).length() <= chord.getRadius() + m_tol;
  }

  void cross(Chord const& chord, GLine const& chordLine, ChordCrossings* found) const {
    double onLine, onChord;
    CompareSetResult const result =
        linesIntersect3d(&m_line, &chordLine, m_withinBounds, /*bounded2=*/true, m_tol, &onLine, &onChord);
    // A line that touches the spline may be parallel to the chord there, or cross it far away.
    bool const isAside = chord.extension == 0 && (onChord < -chord.length || onChord > 2 * chord.length);
    if (result == CSR_WHOLE_A || (result == CSR_POINTS && isAside)) {
      onChord = chord.length / 2;
      XYZ const fromOrigin = chord.getMiddle() - XYZ(m_line.getOrigin());
      onLine = std::clamp(vecDot(fromOrigin, m_line.getVec()), m_range[0], m_range[1]);
    } else if (result != CSR_POINTS) {
      return;
    }
    found->params.append(onLine);
    found->places.append(onChord);
  }

 private:
  GLine const& m_line;
  bool const m_withinBounds;
  double const m_tol;
  double m_range[2];
};

class CrossingArc {
 public:
  CrossingArc(GArc const& arc, bool withinBounds, double tol) : m_arc(arc), m_withinBounds(withinBounds), m_tol(tol) {
    arc.getVecs(nullptr, nullptr, m_normal, nullptr);
  }

  bool mayReach(Chord const& chord) const {
    double const* const centre = m_arc.getCenter();
    double fractions[2];
    double const nearest = findNearestOnSegments(chord.ends[0], chord.ends[1], centre, centre, fractions);
    double const farthest = std::max(vecDist(chord.ends[0], centre), vecDist(chord.ends[1], centre));
    double const reach = chord.extension + chord.stray + m_tol;
    return nearest <= m_arc.getRadius() + reach && farthest >= m_arc.getRadius() - reach;
  }

  void cross(Chord const&, GLine const& chordLine, ChordCrossings* found) const {
    // The spline lies in the plane within the tolerance only.
    XYZ ends[2];
    for (int end = 0; end < 2; ++end) {
      chordLine.getEnd(end, ends[end]);
      ends[end] = ends[end] - m_normal * vecDot(ends[end] - XYZ(m_arc.getCenter()), m_normal);
    }
    GLine flat(ends[0], ends[1]);
    CompareSetResult outcome;
    if (intersectCoplanarLineAndArc(&flat, &m_arc, /*withinBounds1=*/true, m_withinBounds, m_tol, &outcome,
                                    &found->places, &found->params))
      A_WARN(5, "Some intersections may be missed in intersectLineOrArcWithSpline.");
    for (double& place : found->places) place += chordLine.getEndParam(0);
  }

 private:
  GArc const& m_arc;
  bool const m_withinBounds;
  double const m_tol;
  XYZ m_normal;
};

// Halves the spline where the other curve may reach it, down to single chords.
template <class CrossingCurve>
class ChordSearch {
 public:
  ChordSearch(CrossingCurve const& crossing, CurveChords const& chords, bool isExtended, CurveContacts* contacts)
      : m_crossing(crossing), m_chords(chords), m_isExtended(isExtended), m_contacts(*contacts) {}

  // Where corners or gaps may be, the ends of a run don't tell how far it reaches.
  void run() {
    int const step = m_chords.isSmooth() ? m_chords.size() : 1;
    for (int i = 0; i < m_chords.size(); i += step) search(i, i + step);
  }

 private:
  void search(int first, int end) {
    if (m_contacts.runTogether()) return;
    constexpr double LENGTH_BEYOND_ENDS = 0.1;
    bool const isExtended = m_isExtended && (first == 0 || end == m_chords.size());
    double const *const start = m_chords.getPoint(first), *const stop = m_chords.getPoint(end);
    Chord const chord = {
        {start, stop}, vecDist(start, stop), isExtended ? LENGTH_BEYOND_ENDS : 0, m_chords.getStray(first, end)};
    if (!m_crossing.mayReach(chord)) return;
    if (end - first == 1) return cross(first, chord);
    int const middle = (first + end) / 2;
    search(first, middle);
    search(middle, end);
  }

  void cross(int i, Chord const& chord) {
    if (chord.length < DOUBLE_EPS) return;
    GLine line(chord.ends[0], chord.ends[1]);
    line.boundCurve(-chord.extension, chord.length + chord.extension);
    m_found.params.clear();
    m_found.places.clear();
    m_crossing.cross(chord, line, &m_found);
    for (int k = 0; k < m_found.params.size(); ++k)
      m_contacts.addCandidate(m_found.params[k], m_chords.getParam(i + m_found.places[k] / chord.length));
  }

  CrossingCurve const& m_crossing;
  CurveChords const& m_chords;
  bool const m_isExtended;
  CurveContacts& m_contacts;
  ChordCrossings m_found;
};

}

CompareSetResult intersectLineOrArcWithSpline(CurvePair const& pair) {
  GCurve const &curve1 = *pair.first.curve, &curve2 = *pair.second.curve;
  bool coplanar, collinear;
  Plane plane;
  if (curvesAreCoplanar(&curve1, &curve2, &coplanar, &collinear, &plane)) return CSR_FAILURE;
  bool const isLine = getCurveKind(curve1) == CurveKind::line;
  if (!isLine && !coplanar) return intersectComplexCurveWithCurve(pair);

  CurveChords chords;
  if (chords.init(pair.second)) return CSR_FAILURE;
  if (!chords.haveLength()) return A_FAIL(CSR_FAILURE, 5, "Invalid tessellation.");
  TessEpsCntrl const defaults;
  double const tol = defaults.getTessTol() + pair.getTol(defaults.getVertexEps());
  XYZ const normal = plane.getNorm();
  CurveContacts contacts(pair, nullptr, &chords, /*pointSide=*/1, coplanar && !collinear ? &normal.x : nullptr);
  bool const isExtended = !pair.second.withinBounds;
  if (isLine) {
    CrossingLine const line(static_cast<GLine const&>(curve1), pair.first.withinBounds, tol);
    ChordSearch(line, chords, isExtended, &contacts).run();
  } else {
    CrossingArc const arc(static_cast<GArc const&>(curve1), pair.first.withinBounds, tol);
    ChordSearch(arc, chords, isExtended, &contacts).run();
  }
  return contacts.report();
}
