// The places where two curves meet, as a search comes upon them.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/CurveChords.h"
#include "curves/crossings/CurvePair.h"

// Settles each place on the curves themselves and makes one of those that were found more than once.
class CurveContacts {
 public:
  // The chords are those in which the curves were searched, null for a curve that was not cut. Points are taken from the
  // curve of the side `pointSide`.
  CurveContacts(CurvePair const& pair, CurveChords const* chords1, CurveChords const* chords2, int pointSide,
                double const* projDir);

  // Raw parameters near a place where the curves may meet.
  void addCandidate(double t1, double t2);

  // The curves run along each other over a whole stretch: there is nothing more to find.
  bool runTogether() const { return m_runTogether; }

  // Writes the output of the pair.
  CompareSetResult report();

 private:
  struct Candidate {
    double params[2];
    double gap;  // between the curves
  };

  XYZ getPoint(int side, double param) const;
  double getGap(double const params[2]) const;
  bool accepts(int side, double param) const;
  void accept(double const params[2]);
  void remove(int i);

  void checkSharedStretch(double const start[2]);
  bool shareStretchFromEnd() const;
  bool stayTogether(int side, double param) const;

  // Who doesn't ask for parameters takes a place to which a curve comes twice for one point.
  Arr<double> const* getWanted(int side) const { return m_sides[side].params ? &m_params[side] : nullptr; }
  Err removeDuplicates();
  Err mergeNearTangencies();
  void mergeWideContacts();
  void settleMeetings();

  CurvePair const& m_pair;
  IntersectedCurve const m_sides[2];
  CurveChords const* const m_chords[2];
  int const m_pointSide;
  double const* const m_projDir;
  double const m_tol;
  Arr<double> m_params[2];  // raw
  Arr<double[3]> m_points;
  Arr<Candidate> m_meetings;  // within the tolerance, but no equation tells the place
  bool m_hasCheckedEnds = false;
  bool m_runTogether = false;
};
