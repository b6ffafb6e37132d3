/*
 * Collects lines about sound and draws the newest of them, with the last music number, on a panel
 * that slides in and out. Add is static and reaches the panel through s_instance, which is set at
 * the panel's first frame; it stamps the line, writes it to the file if there is one and puts it
 * in front of _events. OnFrame builds the whole text again from that list and the filter.
 */
#include "ui/widgets/ui_audio_logger.h"

#include <array>
#include <charconv>

#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "ui/effects/tweeners.h"

namespace game {
namespace {

constexpr int kMostLines = 50;
constexpr std::array kThemes = {
    "UsaTheme", "MainTheme", "FightTheme",        "DangerTheme",       "PreloaderTheme",
    "GerTheme", "UssrTheme", "USSR_Sniper_theme", "GER_Goliath_theme", "USA_M1_Antitank_theme"};

Ref<UIAudioLogger> s_instance;
int s_musicCache = -1;  // the number of the theme that was mentioned last

std::string ThemeName(int number) {
  // Numbers count from 1: 1 gives "UsaTheme" and 10 the last name, while 0, 11 or the initial -1
  // are shown as digits.
  return number >= 1 && number <= std::ssize(kThemes) ? kThemes[number - 1] : std::to_string(number);
}

int NumberAtEnd(const std::string& line) {
  const char* const end = line.data() + line.size();
  // Reads one or two characters: "Music 7" gives 7, "Music 12" gives 12, and an end that isn't
  // wholly a number gives 0. The line needs at least two characters, which the time stamp in Add
  // ensures.
  const char* const start = end - (end[-2] == ' ' ? 1 : 2);
  int number = 0;
  return std::from_chars(start, end, number).ptr == end ? number : 0;
}

}  // namespace

void UIAudioLogger::Add(const std::string& line) {
  if (!AudioDebug::EnableLogs) return;
  auto entry = Format("{0:F2}: {1}", GameTime::Now(), line);
  // Done before the check for a panel, so one that starts later still knows the music.
  if (ToLower(entry).find("music") != std::string::npos) s_musicCache = NumberAtEnd(entry);
  if (!s_instance) return;
  if (s_instance->_file) *s_instance->_file << entry << '\n';
  s_instance->_events.push_front(std::move(entry));
}

void UIAudioLogger::Clear() {
  if (AudioDebug::EnableLogs) _events.clear();
}

void UIAudioLogger::Visit(Fields& fields) {
  fields("_showHideKey", _showHideKey);
  fields("_clearKey", _clearKey);
  fields("_filterKey", _filterKey);
  fields("_text", _text);
  fields("_filter", _filter);
  fields("_show", _show);
  fields("_hide", _hide);
}

void UIAudioLogger::OnFirstFrame() {
  s_instance = this;
  Keyboard::Presses().Subscribe(this, &UIAudioLogger::OnKey);
  Appear().Forget();
}

Task<> UIAudioLogger::Appear() {
  co_await DelaySeconds(1, DisableToken());
  Slide(true);
}

void UIAudioLogger::Slide(bool isShown) {
  // Keys are ignored while this is empty, so a slide can't be reversed midway.
  _shown.reset();
  (isShown ? _show : _hide)->Run([self = Ref<UIAudioLogger>(this), isShown] {
    // The tween may end after the panel is gone.
    if (self) self->_shown = isShown;
  });
}

void UIAudioLogger::OnKey(Key key) {
  if (!AudioDebug::EnableLogs || !_shown || !IsActiveAndEnabled()) return;
  if (key == _showHideKey) {
    Slide(!*_shown);
  } else if (*_shown && key == _clearKey) {
    Clear();
  } else if (*_shown && key == _filterKey) {
    _filter->Focus();
  }
}

void UIAudioLogger::OnFrame() {
  if (!AudioDebug::EnableLogs) return;
  const auto filter = IsBlank(_filter->GetText()) ? "" : ToLower(_filter->GetText());
  if (!filter.empty() && filter != _filter->GetText()) _filter->SetText(filter);
  auto text = Format("{0} to show/hide    {1} to clear    {2} to focus filter\n", _showHideKey, _clearKey, _filterKey);
  text += Format("<size=125%>Music = {0} [{1}]</size>\n", s_musicCache, ThemeName(s_musicCache));
  text += filter.empty() ? "<size=150%>AUDIO LAST EVENTS:</size>" : "<size=150%>AUDIO LAST FILTERED EVENTS:</size>";
  int lines = 0;
  for (const auto& event : _events) {
    // An empty filter is found in every line, so a blank field lets all through.
    if (ToLower(event).find(filter) == std::string::npos) continue;
    text += '\n' + event;
    // Only matching lines count, so a filter reaches further back than the latest 50.
    if (++lines == kMostLines) break;
  }
  _text->SetText(std::move(text));
}

}  // namespace game
