// Which of several curves at a junction turns farthest to the right.
#include <optional>

#include "basalt/Vectors.h"
#include "curves/loops/RightSidedChain.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/GCurve.h"

namespace {

// A curve as it leaves the junction at one of its ends.
struct Branch {
  GCurve const* curve;
  int end;

  XYZ getDirection() const {
    XYZ tangent;
    curve->evaluate(true, end, nullptr, nullptr, nullptr, tangent);
    return end == 0 ? tangent : -tangent;
  }
};

// Compares branches that start in one direction: the smaller curvature bends farther to the right.
class CurvatureComparison {
 public:
  CurvatureComparison(double const* junction, double const* normal) : m_junction(junction), m_normal(normal) {}

  // Seen against the normal, positive to the left; nothing when the branch vanishes in that view.
  std::optional<double> getCurvature(Branch const& branch) {
    Owner<GCurve> const seen = projectCurveOnToPlane(branch.curve, m_junction, m_normal, false);
    if (!seen) return std::nullopt;
    double curvature = 0;
    m_hasFailed |= seen->curvature(true, branch.end, m_normal, &curvature) != ERR_SUCCESS;
    return branch.end == 0 ? curvature : -curvature;
  }
  bool hasFailed() const { return m_hasFailed; }

 private:
  double const *m_junction, *m_normal;
  bool m_hasFailed = false;
};

// -1 and 1 tell which one is smaller, 0 that they are equal.
int compare(double a, double b) { return a <= b - DOUBLE_EPS ? -1 : a >= b + DOUBLE_EPS ? 1 : 0; }

// The angle that a branch leaves free on its right: from 0, back on the right side of the arrival, to TWO_PI, back on its
// left side. Nothing when it runs back along the arrival itself.
std::optional<double> getRoom(Branch const& arrival, Branch const& branch, double const* normal,
                              CurvatureComparison& curvatures) {
  double const room = vecAngle(-arrival.getDirection(), -branch.getDirection(), normal);
  if (room >= DOUBLE_EPS && room <= TWO_PI - DOUBLE_EPS) return room;
  std::optional<double> const ofBranch = curvatures.getCurvature(branch), ofArrival = curvatures.getCurvature(arrival);
  if (!ofBranch || !ofArrival) return 0;
  int const side = compare(*ofBranch, *ofArrival);
  if (side == 0) return std::nullopt;
  return side > 0 ? 0 : TWO_PI;
}

// As `compare`; what vanishes in the view comes last.
int compareCurvatures(Branch const& a, Branch const& b, CurvatureComparison& curvatures) {
  std::optional<double> const ofA = curvatures.getCurvature(a), ofB = curvatures.getCurvature(b);
  return ofA && ofB ? compare(*ofA, *ofB) : ofB.has_value() - ofA.has_value();
}

}

int getIdxOfCurveThatBestFollowsChain(GCurve const* curve, int end, Arr<GCurve const*> const& candidates,
                                      Arr<int> const& candidateEnds, double const* normal) {
  XYZ junction;
  curve->getEnd(end, junction);
  CurvatureComparison curvatures(junction, normal);
  int best = -1;
  double leastRoom = 0;
  bool isAmbiguous = false;
  for (int i = 0; i < candidates.size(); ++i) {
    Branch const branch{candidates[i], candidateEnds[i]};
    std::optional<double> const room = getRoom({curve, end}, branch, normal, curvatures);
    if (!room) continue;
    int order = best < 0 ? -1 : compare(*room, leastRoom);
    if (order == 0) {
      order = compareCurvatures(branch, {candidates[best], candidateEnds[best]}, curvatures);
      isAmbiguous |= order == 0;
    }
    if (order >= 0) continue;
    best = i;
    leastRoom = *room;
    isAmbiguous = false;
  }
  return isAmbiguous || curvatures.hasFailed() ? -1 : best;
}
