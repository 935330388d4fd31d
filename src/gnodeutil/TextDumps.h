// Short descriptions of curves, vectors and sets for debug dumps.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Debug.h"
#include "basalt/system/ElementId.h"

class GCurve;

// The vector, and the texts before and after it, may be null.
void dumpVec2S(ADumpContext& context, double const* vec, char const* before, char const* after);
// A null curve writes nothing, here and below.
void dumpGCurveEnds(ADumpContext& context, GCurve const* curve);
void dumpGCurveIntervalEnds(ADumpContext& context, GCurve const* curve, double t0, double t1);
void dumpElemIdSet(ADumpContext& context, crs::Set<ElementId> const& ids);
// With the entry of `values`, which may be null, at the index that each element names.
void dumpIntSet(ADumpContext& context, crs::Set<int> const& set, AString const& label, Arr<int> const* values);
