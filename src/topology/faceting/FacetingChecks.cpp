#include "topology/faceting/FacetingChecks.h"

bool dbgSkipFaceting = false;
bool dbgValidateFaceBeforeFaceting = false;
bool dbgDisallowBorderlineIntersections = false;
bool dbgPrintUnfaceted = false;
bool dbgGatherTriangulationStatistics = false;
bool dbgCheckFacetTolerance = false;
bool dbgDrawTriangulation = false;
bool dbgDrawRemovedTriangles = false;
bool dbgValidateFacetingResult = false;
bool dbgDeepFacetingValidation = false;
