/*
 * Gives each question to the host a fixed, neutral answer, so that a host overrides just those it
 * has something to say about. Nothing is read from the arguments, and the flag of
 * wantsInvisibleLinePass is the one thing written, so these defaults may be asked from several
 * threads at once.
 */
#include "pictor/draw/GDrawProvider.h"

bool GDrawProvider::wantsHalloedLines() const { return false; }
// The assignment is also the result: the caller's flag becomes false even if it came in true,
// because both the flag and the answer count.
bool GDrawProvider::wantsInvisibleLinePass(bool& flag) const { return flag = false; }
int GDrawProvider::classifyRepresentation(DBView const*, GRepHolder const&, Overrides const*, bool*) const { return 0; }
// Leaves the overrides as they came, so whatever the caller put into them stays in force.
void GDrawProvider::fillInstanceStyle(DBView const*, GRepHolder const&, Overrides&, SiftLayer, void const*, bool,
                                      bool) const {}
bool GDrawProvider::isMarkedNode(DBView const*, GNode const*) const { return false; }
bool GDrawProvider::isRepresentationFlagged(DBView const*, GRepHolder const&) const { return false; }
bool GDrawProvider::showsLinesItHides(DBView const*, GRepHolder const&, Overrides const*) const { return false; }
bool GDrawProvider::hidesStyledLinesOnEdges(GContextElementInfo const*, ElementId) const { return false; }
bool GDrawProvider::isPairExcluded(DBView const*, GRepHolder const&, Overrides const*, DBView const*, GRepHolder const&,
                                   Overrides const*) const {
  return false;
}
bool GDrawProvider::isHidingVetoed(DBView const*, GRepHolder const&, DBView const*, GRepHolder const&) const {
  return false;
}
bool GDrawProvider::hidesOwnStyledLines() const { return false; }
// True is the neutral answer here, since false would drop lines of that type.
bool GDrawProvider::drawsLineType(DBView const*, GRepHolder const&, Overrides const*, int) const { return true; }
bool GDrawProvider::isCoincidenceVetoed(DBView const*, GRepHolder const&, Overrides const*, DBView const*,
                                        GRepHolder const&, Overrides const*) const {
  return false;
}
// Also true by default, but the halo widths below are 0, so a host must override a width before a
// halo gets any extent.
bool GDrawProvider::castsHaloOn(DBView const*, GRepHolder const&, Overrides const*, DBView const*, GRepHolder const&,
                                Overrides const*) const {
  return true;
}
double GDrawProvider::getHaloWidth(DBView const*, GRepHolder const&) const { return 0; }
double GDrawProvider::getHiddenLineHaloWidth(DBView const*, GRepHolder const&) const { return 0; }
double GDrawProvider::getViewHaloWidth(DBView const*) const { return 0; }
int GDrawProvider::getHiddenLineMode(DBView const*, GRepHolder const&) const { return 0; }
ElementId GDrawProvider::getHiddenLineStyleId(DBView const*, GRepHolder const&) const { return ElementId(); }
bool GDrawProvider::keepsEdgesBetweenBackFaces(DBView const*, GNode const*) const { return false; }
ElementId GDrawProvider::getFillingElementId(DBView const*, GRepHolder const&, int) const { return ElementId(); }
RefPtr<GFillingHolder> GDrawProvider::makeFilling(GFace const*, ElementId) const { return {}; }
