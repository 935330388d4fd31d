/*
 * Prints the input of a creasing to the debug output, with points and heights first, then
 * contours, then segments, and holds the switches for printing and checking. The switches are
 * atomic, so one thread may flip them while others read them. Printing only reads its arguments.
 */
#include "Triangulation/creasing/CreasingDebug.h"

#include "basalt/diagnostics/DumpContext.h"

std::atomic<bool> dbgPrintCreasingInput = false;
std::atomic<bool> dbgCheckExtractedRegions = false;
std::atomic<bool> dbgCheckCreasedFaces = false;

void dbgPrintAutoCreasingInput(Arr<double[2]> const& uvs, Arr<double> const& heights, Arr<Arr<int>> const& contours,
                               Arr<int[2]> const& segments) {
  ADumpContext& out = dbgOut(true, true);
  out.printf("Autocreasing Input:\n");
  out.printf("NumUvs = %d\n", uvs.size());
  out.printf("index, uvs and heights\n");
  // Heights are read by the index of the point, so there must be at least one for each point.
  for (int i = 0; i < uvs.size(); ++i) out.printf("%d  %.3f  %.3f     %.3f\n", i, uvs[i][0], uvs[i][1], heights[i]);
  out.printf("Number of Contours = %d\n", contours.size());
  for (int i = 0; i < contours.size(); ++i) {
    out.printf("Contour: %d. Number of vertexes =  %d\n", i, contours[i].size());
    out.printf("    The vertices:\n      ");
    for (int j = 0; j < contours[i].size(); ++j) {
      out.printf("%d  ", contours[i][j]);
      if (j % 10 == 9) out.printf("\n     ");
    }
    out.printf("\n");
  }
  out.printf("Number of Segments = %d\n", segments.size());
  out.printf("    The segments:\n      ");
  for (int i = 0; i < segments.size(); ++i) {
    out.printf("%d  %d,      ", segments[i][0], segments[i][1]);
    if (i % 5 == 4) out.printf("\n     ");
  }
  out.printf("\n");
}
