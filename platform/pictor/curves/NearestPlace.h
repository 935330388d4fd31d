// The search for the nearest point of any curve.
#pragma once

#include "basalt/Codes.h"
#include "basalt/solvers/BracketedRoot.h"

class DistanceSlope;
class GCurve;

// Looks for the nearest of all places where the distance from a point, or from a line through it, has a minimum.
class NearestPlace : BracketedRoot {
 public:
  double param = 0, dist = UNSET_DOUBLE;
  bool equallyFar = true;  // the whole curve is

  NearestPlace(GCurve const& curve, double const* pnt, double const* unitDir = nullptr);

  // The nearest place between two ascending parameters within the bounds.
  void searchWithin(double t0, double t1);

  // A perpendicular foot between two ascending parameters beyond the bounds.
  void searchBeyond(double t0, double t1);

  // As `searchWithin`, but leaves out nothing.
  void searchAllWithin(double t0, double t1);

  double getDistance(double const* pnt) const;  // from the point, or from the line

 private:
  GCurve const& m_curve;
  double const* m_pnt;
  double const* m_dir;
  double m_sampleDist = 0;

  double findPieceEnd(double t, double last) const;

  // Both return the slope at the end, where the next piece starts: behind a corner it may have another sign.
  double searchPieces(double t0, double t1, double slope);
  double searchPiece(double start, double end);

  // False for a curve without spans, and for a span that is equally far all along.
  bool searchSpan(double start, double end);

  // Between two shares of a piece. It cuts the slope up.
  void searchPart(double const piece[2], DistanceSlope&& slope, double from, double to);
  void searchSamples(double start, double end);

  // Where the distance shrinks at the first place and grows at the second, there is a nearest one between them.
  void searchStep(double t0, double slope0, double t1, double slope1);

  void getWay(double t, double* way, double* deriv, double* second = nullptr) const;
  Err f(double t, double* value) override;
  double sample(double t, double* bend = nullptr);
  void consider(double t);
};
