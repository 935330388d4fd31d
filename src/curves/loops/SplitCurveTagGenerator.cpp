/*
 * Draws two tags in a row from TagGenerator; the curve is only checked for null and has no other
 * influence on them.
 */
#include "curves/loops/SplitCurveTagGenerator.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/TagGenerator.h"

static char const A_SOURCE[] = "CurveLoop";

Err SplitCurveTagGenerator::getSplitTags(GCurve const* curve, int& tag1, int& tag2) {
  if (!curve) {
    tag1 = tag2 = -1;
    return A_FAIL(ERR_SUCCESS, 8, "Abused by bad arguments - mising curve");
  }
  tag1 = TagGenerator::genNextTagId();
  tag2 = TagGenerator::genNextTagId();
  return ERR_SUCCESS;
}
