/*
 * Plays one clue's film and reports when it was watched to the end. Initialize loads the clip, and
 * the start button appears once there is one. Stopping and finishing both lead back to that
 * button, so the film can be watched again.
 */
#include "features/unit_info/video_clues/video_clue_page.h"

#include "framework/scene/view_extensions.h"

namespace game::unit_info {

void MetaVideoCluePopupPage::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_player", _player);
  fields("_progressBar", _progressBar);
  fields("_progress", _progress);
  fields("_playButton", _playButton);
}

void MetaVideoCluePopupPage::OnWake() {
  _player->Prepared.Subscribe(this, &MetaVideoCluePopupPage::ShowPlayButton);
  _player->Ended.Subscribe(this, &MetaVideoCluePopupPage::OnVideoEnd);
  _playButton->Clicked.Subscribe(this, &MetaVideoCluePopupPage::Play);
}

void MetaVideoCluePopupPage::Initialize(const ClueResource& clue) {
  _title->SetTerm(clue.TitleTerm);
  StopPlayer();
  LoadFilm(clue.VideoClipRef).Forget();
}

Task<> MetaVideoCluePopupPage::LoadFilm(std::string address) {
  // Taken before the wait, since the page may be destroyed during it and its members must not be
  // touched then.
  const auto end = DestroyToken();
  _film = Assets::Load<TextAsset>(address);
  const auto clip = co_await _film;
  if (end.IsCancelled()) co_return;
  _player->SetClip(clip);
  _player->Prepare();
}

void MetaVideoCluePopupPage::Play() {
  SetVisible(_playButton, false);
  SetVisible(_progressBar, true);
  // Clears what the bar shows from an earlier viewing before the first frame reports progress.
  _progress->SetFillAmount(0);
  _player->Play();
}

void MetaVideoCluePopupPage::OnFrame() {
  if (_player->IsPlaying()) _progress->SetFillAmount(_player->Progress());
}

void MetaVideoCluePopupPage::StopPlayer() {
  if (_player->IsPlaying()) _player->Stop();  // one that is being prepared goes on
  SetVisible(_progressBar, false);
  ShowPlayButton();
}

// A film that can't be read has none.
void MetaVideoCluePopupPage::ShowPlayButton() { SetVisible(_playButton, _player->HasClip()); }

void MetaVideoCluePopupPage::OnVideoEnd() {
  StopPlayer();
  // Without a clip nothing was watched, and the event may earn a reward.
  if (_player->HasClip()) Watched.Raise();
}

}  // namespace game::unit_info
