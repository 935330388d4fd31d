// The piece of a curve on a quilt that lies in one patch.
#pragma once

#include "basalt/Objects.h"
#include "pictor/curves/GCurve.h"

struct PolycurveParam;

class QuiltPatchCurve : public AObject {
 public:
  A_RUNTIME(QuiltPatchCurve, AObject)

  // Stands for "any patch", and for a piece that runs over several patches on the quilt's seed surface.
  static constexpr int ANY_PATCH = -999;
  static constexpr int ON_SEED = -1;

  QuiltPatchCurve() = default;
  QuiltPatchCurve(QuiltPatchCurve const&) = delete;
  ~QuiltPatchCurve() override;

  void set(int patchIdxU, int patchIdxV, Owner<GCurve>& curve);  // takes the curve
  void setAs(QuiltPatchCurve const& other);                      // copies it
  void ingest(QuiltPatchCurve& other, bool flip);                // takes it, and reverses it on request

  GCurve const* getCurve() const { return m_oCurve.get(); }
  Owner<GCurve>& getCurveFW() { return m_oCurve; }
  int getPatchIdxU() const { return m_patchIdxU; }
  int getPatchIdxV() const { return m_patchIdxV; }

  // The point of the pieces nearest to a point. Only pieces of one patch count, or all with ANY_PATCH for both indices. The
  // index of the result is -1, and the distance 1e30, when there is none.
  static Err findProjectionOn(OwnerArr<QuiltPatchCurve> const& curves, double const* pnt, double* projPnt,
                              PolycurveParam& param, double* dist, int patchIdxU, int patchIdxV);

 private:
  Owner<GCurve> m_oCurve;
  int m_patchIdxU = -1;
  int m_patchIdxV = -1;
};

// Whether each piece starts where the one before it ended. With `reverse` the chain then runs the other way.
Err validateQuiltPolyCurve(OwnerArr<QuiltPatchCurve>& curves, bool reverse);
