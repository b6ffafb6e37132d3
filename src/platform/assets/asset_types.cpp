/*
 * Makes assets of files through drafts, one class for each kind. A draft's constructor reads and
 * parses the file and may run in the background; Read then fills in references through the finder,
 * if need be several times, and Finish hands out the asset together with what owns it. The table
 * in Registered leads from a type to the function that begins its draft. Records share one draft
 * class, which works through the functions in their AssetType.
 */
#include "platform/assets/asset_types.h"

#include <nlohmann/json.hpp>
#include <optional>
#include <unordered_map>

#include "platform/assets/content_theme.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/graphics/material.h"
#include "platform/graphics/sprite.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/template_gaps.h"
#include "platform/storage/files.h"
#include "platform/text/font.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

template <class T>
AssetDraft::Result ResultOf(const std::shared_ptr<T>& asset) {
  return {Ref<T>(asset.get()), asset};
}

// The address tells: downloaded files have no names of their own.
bool IsSvg(const AssetFile& file) { return file.address.ends_with(".svg"); }
bool IsPicture(const AssetFile& file) { return IsSvg(file) || file.address.ends_with(".png"); }

// Without a path there is no document and no reader, and Finish builds a plain template from the
// class that the file is named after.
class TemplateDraft final : public AssetDraft {
 public:
  TemplateDraft(const AssetType&, const AssetFile& file) : _file(file) {
    if (!file.path.empty()) _document = ParseJson(ReadFile(file.path));
  }
  void Read(const AssetFinder& assets) override {
    if (_file.path.empty()) return;
    // Done in the first Read and not in the constructor, because the theme is shared and is loaded
    // on first use, while the constructor may run in the background. The document is moved away,
    // so this can happen only once.
    if (!_reader) _reader.emplace(_file.name, ContentTheme().Expand(std::move(_document)));
    _reader->Read(assets);
  }
  Result Finish() override {
    const auto object = _reader ? _reader->Finish() : MakePlain();
    // The owner's deleter ignores its pointer and destroys the object through the captured
    // reference: the template ends when the last owner lets go.
    return {object, {object.Get(), [object](void*) { Destroy(object); }}};
  }

 private:
  Ref<GameObject> MakePlain() const {
    // Find's result is used unchecked: AssetLoad lets an address without a file through only when
    // its name is that of a known class.
    const auto object = MakePlainTemplate(_file.name, ComponentClasses::Find(_file.name)->type);
    object->AddComponent<TemplateGaps>()->IsPlain = true;
    return object;
  }

  const AssetFile _file;
  Json _document;
  std::optional<TemplateReader> _reader;
};

// Decoding and drawing from a file happen in the constructor, where they can't hold up a frame if
// it runs in the background. The Texture itself is made in Finish.
class TextureDraft final : public AssetDraft {
 public:
  TextureDraft(const AssetType&, const AssetFile& file) : _file(file) {
    if (file.path.empty()) {
      _finish = PictureSchemes::Begin(file.address);
      return;
    }
    const auto content = ReadFile(file.path);
    _picture = IsSvg(file) ? DrawSvg(file.name, content) : Texture::Decode(file.name, content);
  }
  Result Finish() override {
    const auto texture = New<Texture>(_file.name, _finish ? _finish() : std::move(_picture));
    texture->UsesMipmaps = true;
    return ResultOf(texture);
  }

 private:
  const AssetFile _file;
  Texture::Picture _picture;
  PictureSchemes::Finish _finish;  // for a picture without a file
};

// A whole picture, or what a file says about one:
//   { "texture": "Icons/Atlas.png", "area": [0, 0, 64, 64], "border": { "left": 8, "right": 8 } }
class SpriteDraft final : public AssetDraft {
 public:
  SpriteDraft(const AssetType&, const AssetFile& file) : _file(file) {
    // For a picture the document stays null, which Read takes to mean the whole picture.
    if (!file.path.empty() && !IsPicture(file)) _document = ParseJson(ReadFile(file.path));
  }
  void Read(const AssetFinder& assets) override {
    if (_document.is_null()) {
      // The same address, but as a texture: loads are told apart by type as well, so this isn't a
      // reference to itself.
      _fields.texture = static_cast<Texture*>(assets(Type::Of<Texture>(), _file.address).Pointer());
    } else {
      ReadFields(
          _document, &_fields, FieldTypeOf<SpriteFields>(),
          [&](const Json& json, void* field, const FieldType& type) { ReadAssetReference(json, field, type, assets); });
    }
  }
  Result Finish() override {
    const auto texture = SharedOf(&*_fields.texture);
    return ResultOf(_fields.area ? New<Sprite>(_file.name, texture, *_fields.area, _fields.border)
                                 : New<Sprite>(_file.name, texture, _fields.border));
  }

 private:
  struct SpriteFields {
    Ref<Texture> texture;
    std::optional<Rect> area;
    Padding border;
    void Visit(Fields& fields) {
      fields("texture", texture);
      fields("area", area);
      fields("border", border);
    }
  };

  const AssetFile _file;
  Json _document;
  SpriteFields _fields;
};

// { "shader": "UI/Blur", "keywords": ["SOFT"],
//   "values": { "_Fade": 0.5, "_Color": [1, 1, 1, 1], "_MainTex": "Sky.png" } }
class MaterialDraft final : public AssetDraft {
 public:
  MaterialDraft(const AssetType&, const AssetFile& file) {
    const auto document = ParseJson(ReadFile(file.path));
    ReadFields(document, &_fields, FieldTypeOf<MaterialFields>(), {});
    // Kept as JSON, since only its shape tells a value's type and a texture among them needs the
    // finder.
    if (const auto values = document.find("values"); values != document.end()) _values = *values;
  }
  void Read(const AssetFinder& assets) override {
    // A new material for each call, so that nothing remains of a round in which textures were
    // still absent.
    _material = New<Material>(_fields.shader);
    for (const auto& keyword : _fields.keywords) _material->SetKeyword(keyword, true);
    for (const auto& [name, value] : _values.items()) _material->Set(PropertyId(name), ValueOf(value, assets));
  }
  Result Finish() override { return ResultOf(_material); }

 private:
  struct MaterialFields {
    std::string shader;
    std::vector<std::string> keywords;
    void Visit(Fields& fields) {
      fields("shader", shader);
      fields("keywords", keywords);
    }
  };

  // The shape decides: a number is a float, a string the address of a texture, three elements a
  // Vector3 and anything else a Color. So [1, 1, 1, 1] is a colour, but a colour written as [1, 1,
  // 1] becomes a vector.
  static PropertyValue ValueOf(const Json& json, const AssetFinder& assets) {
    if (json.is_number()) return json.get<float>();
    if (json.is_string()) {
      const auto texture = assets(Type::Of<Texture>(), json.get<std::string>());
      return Ref<Texture>(static_cast<Texture*>(texture.Pointer()));
    }
    const auto read = [&json](auto value) {
      ReadFields(json, &value, FieldTypeOf<decltype(value)>(), [](const Json&, void*, const FieldType&) {});
      return PropertyValue(value);
    };
    return json.size() == 3 ? read(Vector3()) : read(Color());
  }

  MaterialFields _fields;
  Json _values;
  std::shared_ptr<Material> _material;
};

class TextDraft final : public AssetDraft {
 public:
  TextDraft(const AssetType&, const AssetFile& file) : _name(file.name), _content(ReadFile(file.path)) {}
  // Moves the content out, so it may be called only once.
  Result Finish() override { return ResultOf(New<TextAsset>(_name, std::move(_content))); }

 private:
  const std::string _name;
  std::string _content;
};

// A file, or an installed font as "font:Roboto-Regular".
class FontDraft final : public AssetDraft {
 public:
  FontDraft(const AssetType&, const AssetFile& file) : _file(file) {}
  Result Finish() override {
    if (!_file.path.empty()) return ResultOf(Font::Load(_file.path));
    // In "font:Roboto-Regular" the colon is at 4, so the name starts at 5. Without a colon, npos +
    // 1 wraps to 0 and the whole address is the name.
    const auto font = Fonts::Find(std::string_view(_file.address).substr(_file.address.find(':') + 1));
    if (!font) throw KeyNotFoundException("The font isn't installed: scripts/install does it.");
    return ResultOf(SharedOf(&*font));
  }

 private:
  const AssetFile _file;
};

// The record is a member of the asset that make creates, so _record is valid for as long as _asset
// lives.
class RecordDraft final : public AssetDraft {
 public:
  RecordDraft(const AssetType& type, const AssetFile& file)
      : _type(type), _name(file.name), _document(ParseJson(ReadFile(file.path))) {}
  void Read(const AssetFinder& assets) override {
    // Only in the first Read: the theme belongs to the main thread, and the record must stay the
    // same one while later calls fill in what was absent.
    if (!_asset) {
      _document = ContentTheme().WithValues(std::move(_document));
      _asset = _type.make(_name, _record);
    }
    ReadFields(_document, _record, _type.fields(), [&](const Json& json, void* field, const FieldType& type) {
      ReadAssetReference(json, field, type, assets);
    });
  }
  Result Finish() override {
    // Runs the record's OnLoaded, if it has one, when its references are set.
    _type.finish(_record);
    // Points at the record but carries the asset's id, and the asset is the owner.
    return {AnyRef(_record, _asset->GetInstanceId()), _asset};
  }

 private:
  // A reference is enough, because the entries are constants that last as long as the program.
  const AssetType& _type;
  const std::string _name;
  Json _document;
  std::shared_ptr<Asset> _asset;
  void* _record = nullptr;
};

template <class Draft>
std::unique_ptr<AssetDraft> Begin(const AssetType& type, const AssetFile& file) {
  return std::make_unique<Draft>(type, file);
}

// Holds pointers, not copies, so whatever is added has to outlive the table.
std::unordered_map<Type, const AssetType*>& Registered() {
  static constexpr AssetType kTypes[] = {
      {Type::Of<GameObject>(), &Begin<TemplateDraft>}, {Type::Of<Texture>(), &Begin<TextureDraft>},
      {Type::Of<Sprite>(), &Begin<SpriteDraft>},       {Type::Of<Material>(), &Begin<MaterialDraft>},
      {Type::Of<TextAsset>(), &Begin<TextDraft>},      {Type::Of<Font>(), &Begin<FontDraft>},
  };
  static auto types = [] {
    std::unordered_map<Type, const AssetType*> all;
    for (const auto& type : kTypes) all.emplace(type.type, &type);
    return all;
  }();
  return types;
}

}  // namespace

// Lets the header's templates name a function for records while the draft class stays hidden here.
std::unique_ptr<AssetDraft> detail::BeginRecord(const AssetType& type, const AssetFile& file) {
  return Begin<RecordDraft>(type, file);
}

// AssetType::For gives a record's entry without this table; only a search by Type, as in
// AssetLoad::Need, depends on Register.
const AssetType& AssetTypes::Get(Type type) {
  const auto found = Registered().find(type);
  if (found == Registered().end())
    throw FormatException(
        Format("The class {0} isn't registered, neither as a component nor as an asset.", type.Name()));
  return *found->second;
}

// Registering a type again changes nothing, since emplace keeps the first entry.
void AssetTypes::Add(const AssetType& type) { Registered().emplace(type.type, &type); }

}  // namespace game
