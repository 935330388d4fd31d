#include "topology/faces/FaceSwitches.h"

#include "basalt/Containers.h"
#include "basalt/diagnostics/Journal.h"

namespace DebugModes {

DebugMode const DontUseEdgeLoopDimensionsInFaceting("DontUseEdgeLoopDimensionsInFaceting", 5, "");
DebugMode const UseEarlyReturnInFindInteriorExtremaInDirections(
    "UseEarlyReturnInFindInteriorExtremaInDirections", 5,
    "Force an early return in Face::findInteriorExtremaInDirections to preserve old behavior for some journal files; "
    "change 171834 eliminated the incorrect early return.");
DebugMode const UseFacetsFloatAccuracyCorrection("UseFacetsFloatAccuracyCorrection", 5,
                                                 "UseFacetsFloatAccuracyCorrection");

}

namespace {

class UseLooseFaceBBoxesDirective : public JournalDataBool {
 public:
  static JournalData* create() {
    getCurrent().reset(new UseLooseFaceBBoxesDirective);
    return getCurrent().get();
  }
  static bool isSet() { return getCurrent() && getCurrent()->m_value; }

 private:
  static Owner<UseLooseFaceBBoxesDirective>& getCurrent() {
    static Owner<UseLooseFaceBBoxesDirective> current;
    return current;
  }
};
JournalDataClass const s_useLooseFaceBBoxes("UseLooseFaceBBoxes", "0.0u", true, true, true,
                                            UseLooseFaceBBoxesDirective::create);

}

bool useLooseFaceBBoxes() { return UseLooseFaceBBoxesDirective::isSet(); }
