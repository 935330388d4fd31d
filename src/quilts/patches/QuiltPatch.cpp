#include "quilts/patches/QuiltPatch.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

A_CLASS(QuiltPatch,
        ADDTable{
            8,
            3,
            {A_FIELD(QuiltPatch, m_uvEvaluPnt), A_FIELD(QuiltPatch, m_coefU), A_FIELD(QuiltPatch, m_coefV),
             A_FIELD(QuiltPatch, m_shiftU), A_FIELD(QuiltPatch, m_shiftV), A_FIELD(QuiltPatch, m_evaluPntId),
             A_FIELD(QuiltPatch, m_patchType), A_FIELD(QuiltPatch, m_uvFlipped), A_FIELD(QuiltPatch, m_singularities),
             A_FIELD(QuiltPatch, m_oSurf), A_FIELD(QuiltPatch, m_oAdapter), A_FIELD(QuiltPatch, m_oBeltCurve)}})

char const* const QuiltPatch::PatchTypeNames[7] = {"SeedSurface",
                                                   "ConstructedSurface",
                                                   "PointSingularity",
                                                   "PointSingularityWithBeltAndSurface",
                                                   "NonPointSingularity",
                                                   "UndefinedPatch",
                                                   "PointSingularityWithBeltOnly"};

QuiltPatch::~QuiltPatch() = default;
