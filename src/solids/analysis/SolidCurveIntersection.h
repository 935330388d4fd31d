// The pieces of a curve inside a solid, or those outside it.
#pragma once

#include "basalt/Containers.h"
#include "gensrc/PublicEnums.h"
#include "solids/analysis/CurveExtents.h"

class GCurve;
class SolidCurveIntersection;

class SolidCurveIntersectionOptions {
 public:
  SolidCurveIntersectionMode::Enum getResultType() const { return m_resultType; }
  void setResultType(SolidCurveIntersectionMode::Enum resultType);
  Owner<SolidCurveIntersectionOptions> copy() const {
    return Owner<SolidCurveIntersectionOptions>(new SolidCurveIntersectionOptions(*this));
  }

 private:
  SolidCurveIntersectionMode::Enum m_resultType = SolidCurveIntersectionMode::CurveSegmentsInside;
};

// Walks the pieces: moveNext comes before the first one. The intersection must outlive the walk.
class SolidCurveIntersectionEnumerator {
 public:
  explicit SolidCurveIntersectionEnumerator(SolidCurveIntersection& intersection)
      : m_pSolidCurveIntersection(&intersection) {}
  Owner<SolidCurveIntersectionEnumerator> copy() const {
    return Owner<SolidCurveIntersectionEnumerator>(new SolidCurveIntersectionEnumerator(*this));
  }

  bool moveNext();  // whether there is another piece
  bool isDone() const;
  void reset() { m_index = BEFORE_FIRST; }
  Owner<GCurve> getCurrent() const;  // throws where there is none

  int getIndex() const { return m_index; }
  void setIndex(int index) { m_index = index; }
  RefPtr<SolidCurveIntersection> getSolidCurveIntersection() const;

 private:
  static constexpr int BEFORE_FIRST = -1;

  Owner<GCurve> getCurrent_() const;

  int m_index = BEFORE_FIRST;
  SolidCurveIntersection* m_pSolidCurveIntersection;
};

// Whoever makes the object has the first reference to it, and gives it up by deleting the object, as an Owner does, or by
// release().
class SolidCurveIntersection : public ReferenceableClass {
 public:
  // Takes the content of both arrays, which run along the curve.
  SolidCurveIntersection(SolidCurveIntersectionMode::Enum resultType, OwnerArr<GCurve>& curves,
                         Arr<CurveExtents>& curveExtents);
  SolidCurveIntersection(SolidCurveIntersection const&) = delete;
  SolidCurveIntersection& operator=(SolidCurveIntersection const&) = delete;
  ~SolidCurveIntersection() override;

  SolidCurveIntersectionMode::Enum getResultType() const { return m_resultType; }
  int getSegmentCount() const { return m_curveSegments.size(); }
  bool isValidCurveIndex(int index) const { return index >= 0 && index < getSegmentCount(); }
  Owner<GCurve> getCurveSegment(int index) const;        // a copy
  CurveExtents getCurveSegmentExtents(int index) const;  // parameters of the whole curve
  SolidCurveIntersectionEnumerator getSolidCurveIntersectionIterator() {
    return SolidCurveIntersectionEnumerator(*this);
  }

 private:
  void constructor_(OwnerArr<GCurve>& curves, Arr<CurveExtents>& curveExtents);

  SolidCurveIntersectionMode::Enum m_resultType;
  OwnerArr<GCurve> m_curveSegments;
  Arr<CurveExtents> m_curveSegmentExtents;
};
