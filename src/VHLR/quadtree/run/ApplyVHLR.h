// Hides what is not seen of the representations of a view: the entry of the quad-tree engine.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/DrawTypes.h"

class ADocument;  // the host's, only passed on
class AuxDataVHLR;

// Implemented by the host.
class VHLRProgressIndicator {
 public:
  enum Phase : int {
    PHASE_COLLECT = 1,
    PHASE_COLLECT_LINK = 2,
    PHASE_HIDE = 3,
    PHASE_FILL_REGIONS = 4,
    PHASE_HALOS = 5,
    PHASE_OUTPUT = 6
  };
  virtual ~VHLRProgressIndicator() = default;
  virtual void beginPhase(int phase, int count) = 0;  // of so many steps
  virtual bool step() = 0;                            // false: the stage stops
  virtual bool isCancelled() = 0;
};

// Whether an element's edges are edited by the next function.
using ElementEdgeTestFunc = bool (*)(ADocument*, ElementId);
// Fills in the tags of edges that are not drawn but go on hiding. False: none.
using SuppressedEdgeIdsFunc = bool (*)(ADocument*, ElementId, crs::MultiSet<int>& edgeTags,
                                       crs::Set<ElementId> const& havingInstances);
// Fills in further edges to draw, which stay the host's until the run ends, and their tags. False: none.
using ExtraCurvesFunc = bool (*)(ADocument*, ElementId, Arr<GEdge*>& edges, Arr<int>& tags,
                                 crs::Map<ElementId, GRep*> const& reps);

// Implemented by the host: 0 ElementEdgeTestFunc, 1 SuppressedEdgeIdsFunc, 2 ExtraCurvesFunc.
class StaticExportedFunctionTable {
 public:
  using Function = void (*)();
  virtual ~StaticExportedFunctionTable() = default;
  virtual Function getCrossDllFunc(int i) const = 0;
};

// Writes the result into the representations and symbol arrays that the view names. The view must come from new; it is
// destroyed, also when the run is cancelled. viewTrf takes the model to view coordinates. The callbacks are looked up on
// the first call of the process only; the progress indicator is required. Not re-entrant.
void applyVHLR(AuxDataVHLR* view, Trf const& viewTrf, StaticExportedFunctionTable const* callbacks,
               VHLRProgressIndicator* progress);
