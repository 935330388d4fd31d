// The common base of everything that the quad-tree engine hides, or hides with.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/DrawTypes.h"

class AuxDataVHLR;
class GInstanceVHLR;

// View coordinates have x and y across the drawing and z towards the viewer; in a perspective view the eye is their origin.
// Model coordinates are those of the representation or symbol from which the object was made.
//
// Each object belongs to an array: that of a holder, a symbol or a stage. It owns neither its node nor its instance.
class ObjectBaseVHLR {
 public:
  // Flags of every object. Lines and faces have more, and some bits say different things there.
  static constexpr uint32_t DONE = 0x1;          // takes no further part; a done text or tag is hidden
  static constexpr uint32_t ENGINE_MADE = 0x10;  // owns its node, or the part of a work geometry that it stands for
  static constexpr uint32_t ON_UNDERLAY = 0x10000;
  static constexpr uint32_t ON_DETAIL_BACKGROUND = 0x20000;
  static constexpr uint32_t ON_DETAIL_FOREGROUND = 0x40000;
  static constexpr uint32_t IN_CURRENT_STYLE = 0x200000;  // retouched with the current style of the retouch table
  static constexpr uint32_t ON_MODEL_DEFAULT_AUX = 0x800000;
  static constexpr uint32_t ON_MODEL_DEFAULT = 0x1000000;
  static constexpr uint32_t BELOW_FOREGROUND = 0x2000000;  // as the record's flags of these names, here and below
  static constexpr uint32_t FLAGGED = 0x4000000;
  static constexpr uint32_t WITHIN_REPRESENTATION = 0x8000000;  // meets only things of its own representation
  static constexpr uint32_t MARKED = 0x10000000;                // the provider's mark
  static constexpr uint32_t SPECIAL = 0x40000000;
  // The layers on which lines and faces must agree to meet.
  static constexpr uint32_t SPECIAL_LAYERS =
      ON_UNDERLAY | ON_DETAIL_BACKGROUND | ON_DETAIL_FOREGROUND | ON_MODEL_DEFAULT_AUX;

  int m_sequence = 0;         // the place in the drawing order of a detail layer, by which the object is raised
  GInstanceVHLR* m_instance;  // not owned, may be null
  int m_index;                // among the lines or the faces of the instance; pieces keep it; -1: no instance
  uint32_t m_flags = 0;

  ObjectBaseVHLR(GInstanceVHLR* instance, int index);
  ObjectBaseVHLR(ObjectBaseVHLR const&) = default;
  ObjectBaseVHLR& operator=(ObjectBaseVHLR const&) = delete;
  virtual ~ObjectBaseVHLR();

  bool hasFlag(uint32_t mask) const { return (m_flags & mask) != 0; }  // any of them
  void setFlag(uint32_t mask, bool on = true) { m_flags = on ? m_flags | mask : m_flags & ~mask; }

  // That of the instance, else the one for which results are being written.
  AuxDataVHLR* getViewRecord() const;

  // From the model to the view, and back. The identity for an object without an instance.
  Trf getViewTrf() const;
  Trf getInverseViewTrf() const;
  void transformPointsToView(Arr<double[3]>& pnts) const;
  void transformPointsToModel(Arr<double[3]>& pnts) const;
};

// Raises what is drawn on a detail layer by its place in the drawing order.
void applyLayerShift(SiftLayer layer, int sequence, Trf& trf);
