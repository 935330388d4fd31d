/*
 * Builds two nodes around shared instance info. The array adds a copy count and a step between
 * copies; the link returns null for its hidden-line data, so it is skipped there unless a subclass
 * overrides that.
 */
#include "pictor/draw/GArray.h"

A_CLASS(GArray, ADDTable{8, 0, {A_FIELD(GArray, m_numCopies), A_FIELD(GArray, m_stepTrf)}})
A_CLASS(GTavLink, ADDTable{8, 0, {A_FIELD(GTavLink, m_instInfo)}})

GArray::GArray(RefPtr<InstInfoBase> info, int numCopies, Trf const& step)
    : GInstance(std::move(info)), m_numCopies(numCopies), m_stepTrf(step) {}
GNodeType GArray::getGNodeType() const { return GNT_ARRAY; }

GTavLink::GTavLink(RefPtr<InstInfoBase> info) : m_instInfo(std::move(info)) {}
GTavLink::~GTavLink() = default;
GNodeType GTavLink::getGNodeType() const { return GNT_TAVLINK; }
AuxDataVHLR* GTavLink::genVHLRGReps(GDrawProvider*) const { return nullptr; }
