#include "ContentClass.h"
#include "GameFramework/WorldSettings.h"
#include "SampleFactoryFixture.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveEvents.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSaveSession.h"
#include "SaveEventsListener.h"
#include "ValueOf.h"

namespace
{
	class SaveEvents : public FSampleFactoryFixture
	{
	protected:
		static TArray<UObject*> CollectSavedObjects(UWorld* World)
		{
			TArray<UObject*> Roots, Objects;
			UKRSaveSession::Get(World)->GenerateRootSet(World->PersistentLevel, Roots);
			UKRSaveSession::CollectObjects(World, nullptr, Roots, Objects);
			return Objects;
		}

		static TArray<uint8> GetMemory(const UObject* Object)
		{
			return TArray<uint8>(reinterpret_cast<const uint8*>(Object), Object->GetClass()->GetPropertiesSize());
		}
	};
}

TEST_F(SaveEvents, AreLeftOutOnlyWhereTheyChangeNothing)
{
	FTestWorld& World = OpenFactory();
	Advance(10.0);
	const TArray<UObject*> Objects = CollectSavedObjects(World);
	int32 NumLeftOut = 0;
	for (UObject* const Object : Objects)
	{
		if (!HasSaveEvents(Object))
		{
			++NumLeftOut;
			const TArray<uint8> Before = GetMemory(Object);
			IKRSaveInterface::Execute_PreSaveGame(Object, FSaveCustomVersion::LatestVersion, 0);
			IKRSaveInterface::Execute_PostSaveGame(Object, FSaveCustomVersion::LatestVersion, 0);
			EXPECT_TRUE(GetMemory(Object) == Before) << TCHAR_TO_UTF8(*Object->GetFullName());
		}
	}
	EXPECT_GT(NumLeftOut, Objects.Num() / 2);
}

TEST_F(SaveEvents, ReachContentAndBuildingsThatWereJustBuilt)
{
	FTestWorld& World = Open();
	AKRBuildable* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"));
	AKRBuildable* const Mast = SpawnBuilding(World, TEXT("Power/Build_Mast"), FVector(2000, 0, 0));
	for (AKRBuildable* const Building : { Depot, Mast })
	{
		ValueOf<TObjectPtr<AActor>>(Building, TEXT("mBuildEffectInstignator")) = World->GetWorldSettings();
	}
	UClass* const Listening = MakeContentClass(TEXT("ListeningInventory"), UKRInventoryComponent::StaticClass(),
		{ { TEXT("PreSaveGame"), TEXT("/Script/TestSample.SaveEventsListener:HearPreSaveGame") },
			{ TEXT("PostSaveGame"), TEXT("/Script/TestSample.SaveEventsListener:HearPostSaveGame") } });
	NewObject<UActorComponent>(Depot, Listening)->RegisterComponent();

	USaveEventsListener::Heard.Reset();
	EXPECT_TRUE(UKRSaveSession::Get(World)->SaveAndWait(TEXT("Events")));
	EXPECT_EQ(USaveEventsListener::Heard, (TArray<FString>{ TEXT("PreSaveGame"), TEXT("PostSaveGame") }));
	EXPECT_EQ(Depot->GetBuildEffectInstigator(), nullptr);
	EXPECT_EQ(Mast->GetBuildEffectInstigator(), nullptr);
}
