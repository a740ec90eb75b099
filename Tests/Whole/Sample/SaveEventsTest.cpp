/*
 * Checks that saving calls the events before and after a save on the objects that answer them, and
 * that leaving out the others changes nothing. The tests gather the objects a save would contain,
 * call the events on them directly, and compare the outcome with the objects' memory or with a
 * real save. What the listening classes hear goes into one static list, which has to be emptied
 * before each recording.
 */
#include "ContentClass.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "GameFramework/WorldSettings.h"
#include "Inventory/KRInventoryComponent.h"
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
		// Finds the objects in two steps: the save session first names the roots in the persistent
		// level, and then collects the objects to be saved from these roots.
		static TArray<UObject*> CollectSavedObjects(UWorld* World)
		{
			TArray<UObject*> Roots, Objects;
			UKRSaveSession::Get(World)->GenerateRootSet(World->PersistentLevel, Roots);
			UKRSaveSession::CollectObjects(World, nullptr, Roots, Objects);
			return Objects;
		}

		// Copies the object's own bytes, as many as its class declares. The copy is shallow: for
		// an array it holds the pointer and the counts, not the elements.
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
			// HasSaveEvents claims that both events do nothing for this object, so they are called
			// anyway and must leave its bytes as they were.
			const TArray<uint8> Before = GetMemory(Object);
			IKRSaveInterface::Execute_PreSaveGame(Object, FSaveCustomVersion::LatestVersion, 0);
			IKRSaveInterface::Execute_PostSaveGame(Object, FSaveCustomVersion::LatestVersion, 0);
			EXPECT_TRUE(GetMemory(Object) == Before) << TCHAR_TO_UTF8(*Object->GetFullName());
		}
	}
	// If HasSaveEvents said yes to every object, the loop would compare nothing. Of 1000 objects,
	// at least 501 must be left out.
	EXPECT_GT(NumLeftOut, Objects.Num() / 2);
}

TEST_F(SaveEvents, ForgetWhoHasJustBuiltABuilding)
{
	FTestWorld& World = Open();
	AKRBuildable* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"));
	AKRBuildable* const Mast = SpawnBuilding(World, TEXT("Power/Build_Mast"), FVector(2000, 0, 0));
	for (AKRBuildable* const Building : { Depot, Mast })
	{
		// The property is set by its name through reflection. The world settings serve as an actor
		// that stays alive, so a null pointer after the save cannot come from its destruction.
		ValueOf<TObjectPtr<AActor>>(Building, TEXT("mBuildEffectInstignator")) = World->GetWorldSettings();
	}
	EXPECT_TRUE(UKRSaveSession::Get(World)->SaveAndWait(TEXT("Events")));
	EXPECT_EQ(Depot->GetBuildEffectInstigator(), nullptr);
	EXPECT_EQ(Mast->GetBuildEffectInstigator(), nullptr);
}

/** The classes are made at random between the saves, also from each other, and answer one of the events, both or none. */
TEST_F(SaveEvents, ReachAllContentThatAnswersThem)
{
	FTestWorld& World = Open();
	TArray<UClass*> Classes{ UKRInventoryComponent::StaticClass(), UKRFactoryConnectionComponent::StaticClass(),
		LoadContentClass(TEXT("Buildables/Build_Depot")), LoadContentClass(TEXT("Power/Build_Mast")), LoadContentClass(TEXT("Machines/Build_Smelter")) };
	AKRBuildable* const Home = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), FVector(0, -5000, 0));
	for (int32 Round = 0; Round < 40; ++Round)
	{
		// Each round adds its class to the list, so round 0 chooses among 5 parents and round 39
		// among 44. Later classes can thus inherit answers through several generations.
		UClass* const Parent = Classes[Random.RandHelper(Classes.Num())];
		const FContentAnswer Before{ TEXT("PreSaveGame"), TEXT("/Script/TestSample.SaveEventsListener:HearPreSaveGame") };
		const FContentAnswer After{ TEXT("PostSaveGame"), TEXT("/Script/TestSample.SaveEventsListener:HearPostSaveGame") };
		const std::initializer_list<FContentAnswer> Answers[] = { {}, { Before }, { After }, { Before, After } };
		// A parent from the content passes on the class of its own class object. A native parent
		// has no such class, so UContentClass is used.
		UClass* const MetaClass = Parent->IsA<UContentClass>() ? Parent->GetClass() : UContentClass::StaticClass();
		UClass* const Class = MakeContentClass(*FString::Printf(TEXT("Listening%d"), Round), Parent, Answers[Random.RandHelper(4)], MetaClass);
		Classes.Add(Class);
		if (Class->IsChildOf(AKRBuildable::StaticClass()))
		{
			// The buildings stay for the later rounds and stand 2000 units apart in a row, away
			// from Home at Y = -5000.
			SpawnBuilding(World, Class, FTransform(FVector(2000 * Round, 0, 0)));
		}
		else
		{
			NewObject<UActorComponent>(Home, Class)->RegisterComponent();
		}

		// The events are called on every object here, without asking HasSaveEvents, which yields
		// the complete list to expect. All first events come before all second ones, and the order
		// counts in the comparison.
		const TArray<UObject*> Objects = CollectSavedObjects(World);
		USaveEventsListener::Heard.Reset();
		for (UObject* const Object : Objects)
		{
			IKRSaveInterface::Execute_PreSaveGame(Object, FSaveCustomVersion::LatestVersion, 0);
		}
		for (UObject* const Object : Objects)
		{
			IKRSaveInterface::Execute_PostSaveGame(Object, FSaveCustomVersion::LatestVersion, 0);
		}
		// Takes the list and leaves an empty one in a single step, so that the save below records
		// only its own calls.
		const TArray<FString> Expected = std::exchange(USaveEventsListener::Heard, {});
		EXPECT_TRUE(UKRSaveSession::Get(World)->SaveAndWait(TEXT("Events")));
		EXPECT_EQ(USaveEventsListener::Heard, Expected) << Round;
	}
	// Two empty lists would also be equal, so the last round must have heard a fair number of
	// events.
	EXPECT_GT(USaveEventsListener::Heard.Num(), 20);
}
