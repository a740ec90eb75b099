/*
 * Sets up what each narrative test needs before its first world opens: a mounted content folder
 * with test messages, a sound device, and HUD defaults that name the tests' own game UI. These
 * settings are shared by the whole process, so they have to be in place before a player's UI is
 * built.
 */
#pragma once

#include "AkAudioDevice.h"
#include "AssetRegistry/IAssetRegistry.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "MessageTypes.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRStorySubsystem.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "SetValue.h"
#include "UI/KRAudioMessage.h"
#include "UI/KRHUD.h"

/** Plays with clients that have sound, and a game UI with a place for messages. */
class FMessageFixture : public FBuildingFixture
{
public:
	FMessageFixture()
	{
		FPackageName::RegisterMountPoint(TEXT("/NarrativeTests/"), FPaths::ProjectDir() + TEXT("Tests/Narrative/Narrative/Content/"));
		/* The scan needs the mount point above; without it the path leads to no folder. */
		IAssetRegistry::GetChecked().ScanPathsSynchronous({ TEXT("/NarrativeTests/") }, true);
		FAkAudioDevice::SetDevice(&Device);
		SetValue(ChangeDefaults<AKRHUD>(LoadContentClass(TEXT("Player/HUD"))), TEXT("mGameUIClass"),
			TSoftClassPtr<UUserWidget>(FSoftObjectPath(TEXT("/NarrativeTests/GameUI.GameUI_C"))));
	}
	/* Runs before the member device is destroyed, so the global pointer never outlives it. */
	virtual ~FMessageFixture() override { FAkAudioDevice::SetDevice(nullptr); }

	static UMessageTestUI& UIOf(UWorld* World) { return *CastChecked<UMessageTestUI>(UKRGameUI::GetOfLocalPlayer(World)); }
	/** Returns the server's player state of the world's first player. */
	static AKRPlayerState& StateOnServer(UWorld* Server) { return *Server->GetFirstPlayerController()->GetPlayerState<AKRPlayerState>(); }

private:
	FAkAudioDevice Device;
};
