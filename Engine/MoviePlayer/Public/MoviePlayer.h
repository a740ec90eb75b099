#pragma once

#include "CoreMinimal.h"

class SWidget;

/** The settings of the loading screen that is shown while a map loads. */
struct FLoadingScreenAttributes
{
	TSharedPtr<SWidget> WidgetLoadingScreen;
	TArray<FString> MoviePaths;
	float MinimumLoadingScreenDisplayTime = -1.f; // in seconds

	bool IsValid() const { return WidgetLoadingScreen.IsValid() || MoviePaths.Num() > 0; }
};

/** Keeps the loading screen that was set up, and whether it plays. */
class IGameMoviePlayer
{
public:
	void SetupLoadingScreen(const FLoadingScreenAttributes& InAttributes) { Attributes = InAttributes; }
	const FLoadingScreenAttributes& GetLoadingScreenAttributes() const { return Attributes; }
	bool PlayMovie() { return bPlaying = Attributes.IsValid(); }

private:
	FLoadingScreenAttributes Attributes;
	bool bPlaying = false;
};

MOVIEPLAYER_API IGameMoviePlayer* GetMoviePlayer();
