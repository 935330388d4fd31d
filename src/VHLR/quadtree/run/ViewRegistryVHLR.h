// The view records of a run.
#pragma once

#include "VHLR/quadtree/run/AuxDataVHLR.h"

class GTavLink;

class ViewRegistryVHLR {
 public:
  // For the linked model that the node shows; null stands for the host's own model. Null answer: none yet.
  AuxDataVHLR* find(GTavLink const* link) const {
    auto const found = m_byLink.find(link);
    return found == m_byLink.end() ? nullptr : found->second;
  }
  void add(GTavLink const* link, AuxDataVHLR* view) {  // takes the view record
    m_views.append(view);
    m_byLink[link] = view;
  }
  OwnerArr<AuxDataVHLR> const& getViews() const { return m_views; }

 private:
  OwnerArr<AuxDataVHLR> m_views;
  crs::Map<GTavLink const*, AuxDataVHLR*> m_byLink;
};
