/*
 * Names the face states and prints loops for debugging.
 */
#include "builders/tessellated/TessFaceDesc.h"

#include "basalt/Debug.h"

// In the order of TestFaceStatus, so that a status can serve as index.
AString const TessFaceDesc::TestFaceStatusNames[] = {"GoodSoFar", "Skipped", "MeshUnusable", "GeomUnusable"};

void dumpLoopPoints(ADumpContext& context, Arr<XYZ> const& loop) {
  for (int i = 0; i < loop.size(); ++i) {
    if (i % 3 == 0) context.printf("\n            ");
    context.printf("%2d)=<%f %f %f>, ", i, loop[i].x, loop[i].y, loop[i].z);
  }
  context.printf("\n");
}
