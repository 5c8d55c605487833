// Names of what is shared by counting, for headers that only pass it on.
#pragma once
#include <memory>

namespace Qel::Engine {

class Material;
class Mesh;
class RenderTarget;
class Sprite;
class SpriteAtlas;
class Texture;

using MaterialPtr = std::shared_ptr<Material>;
using MeshPtr = std::shared_ptr<Mesh>;
using RenderTargetPtr = std::shared_ptr<RenderTarget>;
using SpritePtr = std::shared_ptr<Sprite>;
using SpriteAtlasPtr = std::shared_ptr<SpriteAtlas>;
using TexturePtr = std::shared_ptr<Texture>;

}  // namespace Qel::Engine
