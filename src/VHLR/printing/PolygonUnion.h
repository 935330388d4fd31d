// The fragments of a face drawn as one region: edges that two of them share vanish.
#pragma once

#include "VHLR/printing/GPolygonProcessorVhlr.h"

// One region for each colour. The polygons are gone afterwards.
void drawFaceAsUnion(GFaceStorageVhlr& face, GContextVhlr& context);
