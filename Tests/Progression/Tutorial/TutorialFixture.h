#pragma once

#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Engine/GameInstance.h"
#include "FindActor.h"
#include "Hub.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UObject/UnrealType.h"

/** Plays new worlds of the sample game with their onboarding. */
class FTutorialFixture : public FBuildingFixture
{
public:
	FTutorialFixture() { EnableOnboarding(); }

	/** Opens a new world at the meadow. A standalone one has its player at once. */
	FTestWorld& OpenNewGame(const TCHAR* Options = TEXT(""), ENetMode NetMode = NM_DedicatedServer)
	{
		FTestWorld& World = Open(FString(TEXT("?startloc=Meadow")) + Options, { NetMode });
		if (FString Error; NetMode == NM_Standalone)
		{
			World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
		}
		return World;
	}

	static AKRTutorialIntroManager& TutorialOf(UWorld* World) { return *AKRTutorialIntroManager::Get(World); }
	static FString StepOf(UWorld* World) { return GetNameSafe(TutorialOf(World).GetCurrentOnboardingStep()); }
	static AKRPlayerController& PlayerOf(const FTestWorld& World) { return *CastChecked<AKRPlayerController>(World.GetPlayer()); }
	/** Returns the body of the world's first player. */
	static AKRCharacterPlayer& BodyIn(UWorld* World) { return *CastChecked<AKRCharacterPlayer>(World->GetFirstPlayerController()->GetPawn()); }

	/** Returns a letter for each child of the world's HUB that shows: G generator, S storage, T terminal, B bench, L locker, R restroom. */
	static FString ShownChildrenIn(UWorld* World)
	{
		FString Shown;
		const auto Add = [&Shown](const AActor* Child, const TCHAR* Letter) { Shown += Child && !Child->IsHidden() ? Letter : TEXT(""); };
		if (const AKRBuildableTradingPost* const Hub = FindActor<AKRBuildableTradingPost>(World))
		{
			Add(Hub->mHubTerminal, TEXT("T"));
			Add(Hub->mWorkBench, TEXT("B"));
			Add(Hub->mStorage, TEXT("S"));
			Add(Hub->mLocker, TEXT("L"));
			Add(Hub->mRestroom, TEXT("R"));
			for (const AActor* const Generator : Hub->mGenerators)
			{
				Add(Generator, TEXT("G"));
			}
		}
		return Shown;
	}
};
