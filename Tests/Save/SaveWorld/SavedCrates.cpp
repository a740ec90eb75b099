/*
 * Actors, components' owners and listeners that record what the save code does to them, for tests
 * to read afterwards. Crates report through statics that all of them share: Events keeps growing
 * in the order of the calls, and the two hooks let a test step in before a save or after a load.
 * The listeners collect answers in plain members.
 */
#include "SavedCrates.h"

#include "Components/SceneComponent.h"
#include "Engine/World.h"

#include <gtest/gtest.h>

#include UE_INLINE_GENERATED_CPP_BY_NAME(SavedCrates)

TArray<FString> ACrate::Events;
TFunction<void(ACrate&)> ACrate::OnLoaded;
TFunction<void(ACrate&)> ACrate::OnPreSave;

ACrate::ACrate() { RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root")); }

void ACrate::BeginPlay()
{
	Super::BeginPlay();
	Events.Add(GetName() + TEXT(" begins play"));
}

void ACrate::EndPlay(const EEndPlayReason::Type Reason)
{
	if (bIsJealous && Friend)
	{
		Friend->Destroy();
	}
	Super::EndPlay(Reason);
}

void ACrate::PreSaveGame_Implementation(int32 saveVersion, int32 gameVersion)
{
	EXPECT_TRUE(IsInGameThread());
	++NumPreSaves;
	if (OnPreSave)
	{
		OnPreSave(*this);
	}
}

void ACrate::PostSaveGame_Implementation(int32 saveVersion, int32 gameVersion)
{
	EXPECT_TRUE(IsInGameThread());
	++NumPostSaves;
}

void ACrate::PostLoadGame_Implementation(int32 saveVersion, int32 gameVersion)
{
	Events.Add(FString::Printf(TEXT("%s loaded %d"), *GetName(), saveVersion));
	if (OnLoaded)
	{
		OnLoaded(*this);
	}
}

AStockedCrate::AStockedCrate() { Lid = CreateDefaultSubobject<UCrateLid>(TEXT("Lid")); }

void AStockedCrate::PostActorCreated()
{
	Super::PostActorCreated();
	// Runs at the spawn, so these values differ from the archetype: Number is 5 instead of 0, and
	// Seals holds 1, 2 and 3.
	Number = 5;
	Friend = this;
	Stock = { .Amount = 6, .Capacity = 10 };
	Seals.Add(3);
	Lid->bIsSealed = true;
}

void UAutosaveListener::OnWarning(float TimeLeft) { Heard.Add(FString::Printf(TEXT("%.0f"), TimeLeft)); }

void UAutosaveListener::OnFinished() { Heard.Add(TEXT("finished")); }

void USaveManagerListener::OnWritten(bool bSuccess, const FText& ErrorMessage)
{
	Results.Add(bSuccess);
	Error = ErrorMessage.ToString();
}

void USaveManagerListener::OnListed(bool bSuccess, const TArray<FSessionSaveStruct>& InSessions, int32 InCurrentSession)
{
	Results.Add(bSuccess);
	Sessions = InSessions;
	CurrentSession = InCurrentSession;
}

void AListingCrate::Serialize(FArchive& Ar)
{
	Super::Serialize(Ar);
	if (!Ar.IsSaveGame())
	{
		return;
	}
	const auto SerializeStart = [&](int32& Num)
	{
		Ar << Num;
		if (Number != 0)
		{
			Ar << EndOfList;
		}
	};
	// The start is written twice: first with a count of 0 to reserve its bytes, then with the real
	// values. Super must come first, since a loaded Number decides whether EndOfList follows the
	// count.
	const int64 Begin = Ar.Tell();
	int32 Num = 0;
	SerializeStart(Num);
	if (Ar.IsLoading())
	{
		Listed.SetNum(Num);
	}
	for (UObject*& Object : Listed)
	{
		Ar << Object;
	}
	if (Ar.IsSaving())
	{
		const int64 End = Ar.Tell();
		Num = Listed.Num();
		EndOfList = End;
		Ar.Seek(Begin);
		SerializeStart(Num);
		// Back behind the list, or later writes would overwrite it.
		Ar.Seek(End);
	}
}
