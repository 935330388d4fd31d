#include "topology/faces/CutTypeName.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Face";

char const* getCutTypeName(GFace::CutType cutType) {
  switch (cutType) {
    case GFace::CT_Model:
      return "CT_Model";
    case GFace::CT_FrontCut:
      return "CT_FrontCut";
    case GFace::CT_BackCut:
      return "CT_BackCut";
    case GFace::CT_SideCut:
      return "CT_SideCut";
    case GFace::CT_Layer:
      return "CT_Layer";
    case GFace::CT_ModelTagless:
      return "CT_ModelTagless";
  }
  return A_FAIL("", 8, "GFace::CutType is out of range");
}
