// Values that the owner of the online services can set for all players. See RemoteConfig.
#pragma once

namespace Qel::Quarvo::RemoteKeys {

inline constexpr char QuestsEnabled[] = "quests_enabled";  // "true" or "false"
inline constexpr char ComicsEnabled[] = "comics_enabled";  // "true" or "false"
inline constexpr char CameraType[] = "default_camera";     // "FPC": through the player's eyes; "TPC": from behind

// Keys that the game does not read: it decides these values itself.
inline constexpr char FirstButton[] = "first_button";                                // "creative" or "survival"
inline constexpr char VideoType[] = "video_type";                                    // "interstitial" or "rewarded"
inline constexpr char InterstitialDelayCreative[] = "interstitialDelay_creative";    // s
inline constexpr char InterstitialDelaySurvival[] = "interstitialDelay_survival";    // s
inline constexpr char MinigameModePanelLayoutType[] = "minigame_mode_panel_layout";  // "horizontal" or "vertical"

}  // namespace Qel::Quarvo::RemoteKeys
