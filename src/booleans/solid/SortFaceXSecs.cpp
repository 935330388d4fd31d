#include "booleans/solid/SortFaceXSecs.h"

#include "basalt/Planar.h"
#include "basalt/containers/Sort.h"
#include "booleans/solid/FaceXSecForCyclicSort.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/CyclicSort.h"

namespace {

constexpr double CURVATURE_TOL = TENTH_DEGREE;  // the number of the angle tolerance, for differences of curvatures

class FaceXSecSort : public CyclicSort {
 public:
  explicit FaceXSecSort(Arr<FaceXSecForCyclicSort>& xsecs) : m_xsecs(xsecs) {}

  Err sort(Plane const& plane, Arr<int>* order) {
    return sortCyclicallyAtVertexOnFace(m_xsecs.size(), &plane, /*flip=*/false, /*mode=*/0, order);
  }
  bool isAmbiguous() const { return m_isAmbiguous; }
  bool areCoincident() const { return m_areCoincident; }

 private:
  double const* getVertexUV(int item) const override { return m_xsecs[item].m_uv; }
  Err evalDir(int item, double* uvDir) const override {
    vecScale2d(m_xsecs[item].m_dir, 1, uvDir);
    return ERR_SUCCESS;
  }
  double getAngleTol(int item) const override { return m_xsecs[item].m_angleTol; }

  Err sortRun(IdxVal* first, IdxVal* last) override {
    for (IdxVal* value = first; value != last; ++value) {
      if (m_xsecs[value->m_index].evalGeodesicCurvature(&value->m_curvature)) return ERR_FAILURE;
    }
    stableInsertionSort(first, last, [this](IdxVal const& a, IdxVal const& b) { return isBefore(a, b); });
    return ERR_SUCCESS;
  }

  bool isBefore(IdxVal const& a, IdxVal const& b) {
    double const difference = a.m_curvature - b.m_curvature;
    if (std::abs(difference) > CURVATURE_TOL) return difference < 0;
    m_areCoincident = true;
    bool isAmbiguous;
    bool const isFirst = m_xsecs[a.m_index].compareCoincidentFaces(m_xsecs[b.m_index], &isAmbiguous);
    if (isAmbiguous) m_isAmbiguous = true;
    return isFirst;
  }

  Arr<FaceXSecForCyclicSort>& m_xsecs;
  bool m_isAmbiguous = false, m_areCoincident = false;
};

}

Err sortFaceXSecs(Arr<FaceXSecForCyclicSort>& xsecs, Plane const& plane, Arr<int>* order, bool* isAmbiguous,
                  bool* areCoincident) {
  FaceXSecSort sort(xsecs);
  Err const err = sort.sort(plane, order);
  if (isAmbiguous) *isAmbiguous = sort.isAmbiguous();
  if (areCoincident) *areCoincident = sort.areCoincident();
  return err;
}
