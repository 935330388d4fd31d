// Shells and solids through several profiles along a path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/BlendHistInfo.h"
#include "solids/blends/VertexPair.h"

class BlendSection;
class CreateSweptSolidOptions;
class CurveLoop;
class GCurve;
class Geometry;
class Transport;
class VtxConnections;

// The profiles stand at the given parameters of a bounded path, all closed or all open; only of two may one be open. There is
// one set of pairs from each profile to the next, in the numbers of the caller's loops; null: least twist. End faces are for
// closed profiles. With recomputeParamsForLinearPath the distances between the profiles replace the parameters of a straight
// path. Options may be null. The geometry needs a generator. Faces made before a failure stay in it.
//
// ERR_SINGULAR: a profile reaches the path's centre of curvature; ERR_REFUSED: the pairs are no mapping; ERR_INVALID_RESULT:
// faces cross each other.
Err createMultiSectionSweptBlend(GCurve const* path, Transport const& transport, Arr<CurveLoop const*>& loops,
                                 Arr<double>& params, Geometry* geometry, BlendHistInfo const& histInfo,
                                 Arr<crs::Set<VertexPair> const*>* pVertexPairs, bool createEndFaces,
                                 bool recomputeParamsForLinearPath, int capFaceHistKey,
                                 CreateSweptSolidOptions const* options);

// The pairs that the blend would use, in the numbers of the caller's loops.
Err createDefaultVertexMapping(GCurve const* path, Transport const& transport, Arr<CurveLoop const*> const& loops,
                               Arr<double>& params, OwnerArr<VtxConnections>* out);

// The steps of the blend: turns the sections and settles the pairs, then makes the faces. In the second the pairs are in the
// numbers of the turned sections.
Err createMultiSectionBlendInternal(GCurve const* path, Transport const& transport, OwnerArr<BlendSection>& sections,
                                    Arr<double>& params, Geometry* geometry, BlendHistInfo const& histInfo,
                                    Arr<crs::Set<VertexPair> const*>* pVertexPairs, bool createEndFaces,
                                    bool recomputeParamsForLinearPath, int capFaceHistKey,
                                    CreateSweptSolidOptions const* options);
Err createMultiSectionBlendFaces(GCurve const* path, Transport const& transport, OwnerArr<BlendSection>& sections,
                                 Arr<double>& params, bool createEndFaces, Geometry* geometry,
                                 BlendHistInfo const& histInfo, Arr<crs::Set<VertexPair>>* vertexPairSets,
                                 bool recomputeParamsForLinearPath, int capFaceHistKey,
                                 CreateSweptSolidOptions const* options);
