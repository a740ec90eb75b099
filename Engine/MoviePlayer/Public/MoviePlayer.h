#pragma once

#include "CoreMinimal.h"

class SWidget;

enum EMoviePlaybackType
{
	MT_Normal,
	MT_Looped,
	MT_LoadingLoop,
};

/** How the screen looks while a map loads. */
struct FLoadingScreenAttributes
{
	TSharedPtr<SWidget> WidgetLoadingScreen;
	TArray<FString> MoviePaths;
	float MinimumLoadingScreenDisplayTime = -1.f; // seconds
	bool bAutoCompleteWhenLoadingCompletes = true;
	bool bMoviesAreSkippable = true;
	bool bWaitForManualStop = false;
	bool bAllowInEarlyStartup = false;
	bool bAllowEngineTick = false;
	EMoviePlaybackType PlaybackType = MT_Normal;

	bool IsValid() const { return WidgetLoadingScreen.IsValid() || MoviePaths.Num() > 0; }
};

/** Keeps the loading screen that was set up, and whether it plays. */
class IGameMoviePlayer
{
public:
	void SetupLoadingScreen(const FLoadingScreenAttributes& InAttributes) { Attributes = InAttributes; }
	const FLoadingScreenAttributes& GetLoadingScreenAttributes() const { return Attributes; }
	bool PlayMovie() { return bPlaying = Attributes.IsValid(); }
	void StopMovie() { bPlaying = false; }
	bool IsMovieCurrentlyPlaying() const { return bPlaying; }

private:
	FLoadingScreenAttributes Attributes;
	bool bPlaying = false;
};

MOVIEPLAYER_API IGameMoviePlayer* GetMoviePlayer();
