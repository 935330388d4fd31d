// How new bodies are displayed.
#pragma once

class GNode;
class Geometry;

// Makes a node look like a new one. It keeps its tag alone.
void resetGInfo(GNode* node);

// Faces and edges keep their tags alone. Edges between faces that meet at less than the angle are hidden.
void resetGraphicsAndHideTangentEdges(Geometry* geom, double angleTol);
