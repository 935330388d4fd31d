#include "quilts/SurfaceQuilt.h"

A_CLASS(SurfaceQuilt, ADDTable{8,
                               2,
                               {A_FIELD(SurfaceQuilt, m_envRequest), A_FIELD(SurfaceQuilt, m_basePatchUv0),
                                A_FIELD(SurfaceQuilt, m_basePatchUv1), A_FIELD(SurfaceQuilt, m_uvEvaluPntCounter),
                                A_FIELD(SurfaceQuilt, m_isSet), A_FIELD(SurfaceQuilt, m_isUcompressed),
                                A_FIELD(SurfaceQuilt, m_oSeedSurf), A_FIELD(SurfaceQuilt, m_patches),
                                A_FIELD(SurfaceQuilt, m_dividersU), A_FIELD(SurfaceQuilt, m_dividersV)}})

SurfaceQuilt::SurfaceQuilt(Surface const* seed) : m_oSeedSurf(seed ? seed->copy(/*copyEnvelope=*/true) : nullptr) {}

SurfaceQuilt::~SurfaceQuilt() = default;
