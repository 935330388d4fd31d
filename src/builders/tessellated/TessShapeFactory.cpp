#include "builders/tessellated/TessShapeFactory.h"

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "TessShapeFactory";

TessShapeFactory::TessShapeFactory(AString const* logName, AString const* logFileName) {
  if (logName) m_logName = *logName;
  if (logFileName) m_logFileName = *logFileName;
}

Err TessShapeFactory::addFaceSet(Arr<TessFaceDesc>& faces) {
  if (faces.empty()) return A_FAIL(ERR_FAILURE, 8, "Abused by and arguments - an empty face set");
  m_faceSets.extend().swap(faces);
  return ERR_SUCCESS;
}

void TessShapeFactory::dump(ADumpContext& context) const {
  int const setCount = m_faceSets.size();
  context.printf("   %d sets :\n", setCount);
  for (int i = 0; i < setCount; ++i) {
    Arr<TessFaceDesc> const& faces = m_faceSets[i];
    context.printf("      set %d/%d =============================== :\n", i, setCount);
    for (int f = 0; f < faces.size(); ++f) {
      Arr<Arr<XYZ>> const& loops = faces[f].getBoundary();
      context.printf("         face %d/%d from set %d with %d loops - material=%d :\n", f, faces.size(), i,
                     loops.size(), faces[f].getMaterialId().m_id);
      for (int l = 0; l < loops.size(); ++l) {
        context.printf("            loop %d/%d with %d points :", l, loops.size(), loops[l].size());
        dumpLoopPoints(context, loops[l]);
      }
    }
  }
}
