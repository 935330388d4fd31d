#include "quilts/curves/QuiltPatchIsoCurve.h"

#include "basalt/Debug.h"

A_CLASS(QuiltPatchIsoCurve,
        ADDTable{8,
                 1,
                 {A_FIELD(QuiltPatchIsoCurve, m_oCurve), A_FIELD(QuiltPatchIsoCurve, m_isoQuiltValue),
                  A_FIELD(QuiltPatchIsoCurve, m_isoQuiltRange0), A_FIELD(QuiltPatchIsoCurve, m_isoQuiltRange1),
                  A_FIELD(QuiltPatchIsoCurve, m_patchIdxU), A_FIELD(QuiltPatchIsoCurve, m_patchIdxV),
                  A_FIELD(QuiltPatchIsoCurve, m_varIdx), A_FIELD(QuiltPatchIsoCurve, m_flipped)}})

QuiltPatchIsoCurve::~QuiltPatchIsoCurve() = default;

void QuiltPatchIsoCurve::setValues(int patchIdxU, int patchIdxV, double isoQuiltValue, double isoQuiltRange0,
                                   double isoQuiltRange1, int varIdx, bool flipped) {
  m_patchIdxU = patchIdxU;
  m_patchIdxV = patchIdxV;
  m_isoQuiltValue = isoQuiltValue;
  m_isoQuiltRange0 = isoQuiltRange0;
  m_isoQuiltRange1 = isoQuiltRange1;
  m_varIdx = varIdx;
  m_flipped = flipped;
}

void QuiltPatchIsoCurve::setAs(QuiltPatchIsoCurve const& other) {
  setValues(other.m_patchIdxU, other.m_patchIdxV, other.m_isoQuiltValue, other.m_isoQuiltRange0, other.m_isoQuiltRange1,
            other.m_varIdx, other.m_flipped);
  m_oCurve = other.m_oCurve ? other.m_oCurve->copy() : nullptr;
}

void QuiltPatchIsoCurve::dump(ADumpContext& context) const {
  context.printf("QuiltPatchIsoCurve - idxU=%d idxV=%d, varIdx=%d flipped=%d\n", m_patchIdxU, m_patchIdxV, m_varIdx,
                 m_flipped);
  context.printf("                   - isoQuiltValue=%.4f isoQuiltRange=<%.4f %.4f>\n", m_isoQuiltValue,
                 m_isoQuiltRange0, m_isoQuiltRange1);
  context.printf(m_oCurve ? "   has a curve!\n" : "   no curve\n");
}
