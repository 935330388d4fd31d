// The piece of an iso-parametric curve of a quilt that lies in one patch.
#pragma once

#include "basalt/Objects.h"
#include "pictor/curves/GCurve.h"

class QuiltPatchIsoCurve : public AObject {
 public:
  A_RUNTIME(QuiltPatchIsoCurve, AObject)

  QuiltPatchIsoCurve() = default;
  QuiltPatchIsoCurve(QuiltPatchIsoCurve const&) = delete;
  ~QuiltPatchIsoCurve() override;

  void setValues(int patchIdxU, int patchIdxV, double isoQuiltValue, double isoQuiltRange0, double isoQuiltRange1,
                 int varIdx, bool flipped);  // all but the curve
  void setAs(QuiltPatchIsoCurve const& other);

  GCurve const* getCurve() const { return m_oCurve.get(); }
  Owner<GCurve>& getCurveFW() { return m_oCurve; }
  double getIsoQuiltValue() const { return m_isoQuiltValue; }
  double getIsoQuiltRange0() const { return m_isoQuiltRange0; }
  double getIsoQuiltRange1() const { return m_isoQuiltRange1; }
  int getPatchIdxU() const { return m_patchIdxU; }
  int getPatchIdxV() const { return m_patchIdxV; }
  int getVarIdx() const { return m_varIdx; }
  bool getFlipped() const { return m_flipped; }

  void dump(ADumpContext& context) const override;

 private:
  Owner<GCurve> m_oCurve;
  double m_isoQuiltValue = 0;   // of the constant quilt parameter
  double m_isoQuiltRange0 = 0;  // of the varying one
  double m_isoQuiltRange1 = 0;
  int m_patchIdxU = -1;
  int m_patchIdxV = -1;
  int m_varIdx = -1;
  bool m_flipped = false;  // the curve runs against the varying parameter
};
