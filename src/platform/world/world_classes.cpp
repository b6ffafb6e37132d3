/*
 * Registers the component classes of the world in groups, and a picture scheme that turns the name
 * of a model into a drawn picture.
 */
#include "platform/world/world_classes.h"

#include "platform/assets/drawn_pictures.h"
#include "platform/scene/component_classes.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "platform/world/ground_mark.h"
#include "platform/world/line_renderer.h"
#include "platform/world/model.h"
#include "platform/world/model_pictures.h"
#include "platform/world/models.h"
#include "platform/world/particle_system.h"

namespace game {

void RegisterWorldClasses() {
  ComponentClasses::Register<Camera, WorldLight, Model>();
  ComponentClasses::Register<ObjectRenderer, MeshRenderer, LineRenderer, TrailRenderer, GroundMark>();
  ComponentClasses::Register<ParticleSystem, ParticleRenderer>();
  ComponentClasses::Register<BoxCollider, RigidBody>();
  PictureSchemes::Register("model", [](const std::string& name) {
    // An unknown name or a run that draws nothing skips this.
    if (Camera::IsDrawn() && Models::Exists(name)) Models::Shape(name);  // takes long the first time
    // The film is shared because the function may be copied. The call moves it out, so one
    // function is good for one picture.
    return [name, film = std::make_shared<Texture::Picture>(FilmFor({}))] {
      return PictureOfModel(name, std::move(*film));
    };
  });
}

}  // namespace game
