#include "Buildables/KRBuildableRailroadTrack.h"
#include "Components/SkeletalMeshComponent.h"
#include "CountActors.h"
#include "EngineUtils.h"
#include "KRGameState.h"
#include "KRSubsystem.h"
#include "Map/KRMapManager.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "Rounds.h"
#include "SampleFactory.h"
#include "Serialization/ObjectWriter.h"
#include "SweepFixture.h"
#include "UObject/UnrealType.h"
#include "ValueOf.h"
#include "WheeledVehicles/KRVehicle.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"

#include <algorithm>
#include <vector>

namespace
{
	/** Keeps the values of some properties of a server's game state from its clients. The server itself goes on using them. */
	class FWithheldValues
	{
	public:
		FWithheldValues(AKRGameState* InState, const TArray<const FProperty*>& Properties)
			: State(InState)
		{
			for (const FProperty* const Property : Properties)
			{
				const uint8* const Default = Property->ContainerPtrToValuePtr<uint8>(State->GetClass()->GetDefaultObject());
				Withheld.Add({ Property, std::vector<uint8>(Default, Default + Property->GetSize()) });
			}
			// The server sends its values between these two.
			BeforeSending = FWorldDelegates::OnWorldPostActorTick.AddLambda([this](UWorld* World, ELevelTick, float) { Exchange(World); });
			AfterSending = FWorldDelegates::OnWorldTickEnd.AddLambda([this](UWorld* World, ELevelTick, float) { Exchange(World); });
		}
		~FWithheldValues()
		{
			FWorldDelegates::OnWorldPostActorTick.Remove(BeforeSending);
			FWorldDelegates::OnWorldTickEnd.Remove(AfterSending);
		}

		/** Lets the clients learn the last value that is left. Returns false if there was none. */
		bool ReleaseNext()
		{
			if (Withheld.IsEmpty())
			{
				return false;
			}
			Withheld.Pop();
			return true;
		}

	private:
		struct FValue
		{
			const FProperty* Property;
			std::vector<uint8> Other; // what the clients get, or while it is sent, what the server has
		};

		void Exchange(UWorld* World)
		{
			if (World != State->GetWorld())
			{
				return;
			}
			for (FValue& Value : Withheld)
			{
				FMemory::Memswap(Value.Property->ContainerPtrToValuePtr<void>(State), Value.Other.data(), Value.Other.size());
			}
		}

		AKRGameState* State;
		TArray<FValue> Withheld;
		FDelegateHandle BeforeSending;
		FDelegateHandle AfterSending;
	};

	/**
	 * Returns the properties by which clients learn where the subsystems are, in a random order. Those for which AreClientSubsystemsValid does not wait come
	 * first, and are therefore released last.
	 */
	TArray<const FProperty*> ShuffleSubsystems(AKRGameState* State, FRandomStream& Random)
	{
		TArray<const FProperty*> Shuffled;
		int32 NumNotAwaited = 0;
		for (const FObjectProperty* const Property : TFieldRange<FObjectProperty>(AKRGameState::StaticClass()))
		{
			if (!Property->PropertyClass->IsChildOf<AKRSubsystem>() || !Property->HasAnyPropertyFlags(CPF_Net))
			{
				continue;
			}
			UObject* const Subsystem = Property->GetObjectPropertyValue(Property->ContainerPtrToValuePtr<void>(State));
			Property->SetObjectPropertyValue_InContainer(State, nullptr);
			const bool bIsAwaited = !State->AreClientSubsystemsValid();
			Property->SetObjectPropertyValue_InContainer(State, Subsystem);
			Shuffled.Insert(Property, bIsAwaited ? Random.RandRange(NumNotAwaited, Shuffled.Num()) : 0);
			NumNotAwaited += !bIsAwaited;
		}
		return Shuffled;
	}

	/** Collects the objects to which the values refer that are written with it. The listeners of a delegate are among them. */
	class FReferences : public FObjectWriter
	{
	public:
		explicit FReferences(TArray<uint8>& OutBytes)
			: FObjectWriter(OutBytes)
		{}

		using FObjectWriter::operator<<;
		FArchive& operator<<(UObject*& Object) override
		{
			Objects.Add(Object);
			return *this;
		}
		FArchive& operator<<(FSoftObjectPtr& Pointer) override
		{
			Objects.Add(Pointer.Get());
			return *this;
		}

		TArray<const UObject*> Objects;
	};

	/** Returns one line for each thing that a client's subsystems hold, and for each that listens to them. */
	std::vector<FString> GetKnowledge(const FTestWorld& Client)
	{
		std::vector<FString> Lines;
		const auto Describe = [&Client](const UObject* Object) -> FString
		{
			const UObject* const Original = FindOnServer(Client, Object);
			const AActor* const Owner = Original ? Original->GetTypedOuter<AActor>() : nullptr;
			const AActor* const Actor = Owner ? Owner : Cast<AActor>(Original);
			// Each client has a player of his own.
			return !Actor || Actor->GetNetConnection() ? Object->GetClass()->GetName() : Original->GetPathName(Actor->GetOuter());
		};

		for (AInfo* const Subsystem : TActorRange<AInfo>(Client))
		{
			if (!Subsystem->IsA<AKRSubsystem>() && !Subsystem->IsA<AKRGameState>())
			{
				continue;
			}
			for (const FProperty* const Property : TFieldRange<FProperty>(Subsystem->GetClass()))
			{
				TArray<uint8> Bytes;
				FReferences References(Bytes);
				Property->SerializeItem(References, Property->ContainerPtrToValuePtr<void>(Subsystem));
				for (const UObject* const Object : References.Objects)
				{
					if (Object && Object->GetWorld())
					{
						Lines.push_back(Subsystem->GetClass()->GetName() + TEXT(".") + Property->GetName() + TEXT(" has ") + Describe(Object));
					}
				}
			}
		}
		std::ranges::sort(Lines);
		return Lines;
	}

	constexpr FException KnowledgeWithoutUse[] = {
		{ TEXT("CreatureSubsystem_C.mAllSpawners "), TEXT("Only the server's spawners have creatures.") },
		{ TEXT("KRDroneSubsystem.mTickingMovementComponents "), TEXT("A drone that has arrived coasts only where it was seen to fly.") },
	};

	/** Returns the lines that are only in the first list. */
	FString DescribeMissing(const std::vector<FString>& Expected, const std::vector<FString>& Found)
	{
		std::vector<FString> Missing;
		std::ranges::set_difference(Expected, Found, std::back_inserter(Missing));
		FString Text;
		for (const FString& Line : Missing)
		{
			Text += IsExcepted(Line, KnowledgeWithoutUse) ? FString() : Line + TEXT("\n");
		}
		return Text;
	}
}

class JoinSweep : public FSweepFixture
{
public:
	~JoinSweep() override { NetSockets::SetLocalConditions({}); }
};

TEST_F(JoinSweep, InWhateverOrderAClientReceivesItsSubsystemsTheyKnowTheSame)
{
	FTestWorld& Server = Open(TEXT("?SampleFactory"));
	Tick();
	const FVector Yard = TActorIterator<ASampleFactory>(Server)->GetActorLocation() + FVector(14000.0, -9500.0, 10.0);
	BuildOneOfEach(Server, Yard + FVector(0.0, 0.0, 5000.0));
	for (const TCHAR* const Name : { TEXT("?Name=Ada"), TEXT("?Name=Ben") })
	{
		CloseWorld(JoinAt(Server, Yard, Name)); // Both come back to the bodies that they leave beside the trains and trucks.
	}
	Advance(1.0);

	FMapMarker Marker;
	Marker.IconID = 1;
	AKRMapManager::Get(Server.Get())->AddNewMapMarker(Marker, Marker);
	AKRGameState* const State = Server->GetGameState<AKRGameState>();
	const FRounds Rounds(12);
	for (int32 Round = Rounds.First; Round < Rounds.End; ++Round)
	{
		SCOPED_TRACE(Round);
		FRandomStream Random(SeedOf(Round));
		// The subsystems of the one arrive one by one, after all else.
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.2, .Seed = SeedOf(Round) });
		FWithheldValues Subsystems(State, ShuffleSubsystems(State, Random));
		FTestWorld& Late = OpenClient(Server, TEXT("?Name=Ada"), { .bWaitForBody = false });
		ASSERT_TRUE(AdvanceUntil([&] { return Late->HasBegunPlay(); }));
		Advance(2.0);
		EXPECT_FALSE(Late->GetGameState<AKRGameState>()->AreClientSubsystemsValid());
		// Meanwhile, somebody changes the colour that all vehicles wear.
		const FLinearColor Paint(Random.FRand(), 0.0f, 0.0f);
		State->Server_SetBuildingColorDataForSlot(0, { Paint, Paint });
		while (Subsystems.ReleaseNext())
		{
			Advance(0.5);
		}
		NetSockets::SetLocalConditions({});
		Advance(3.0);

		// Nothing begins play at the other's before all subsystems are there.
		const UClass* const StateClass = AKRGameState::StaticClass();
		FWithheldValues Begin(State, { &PropertyOf(StateClass, TEXT("bReplicatedHasBegunPlay")), &PropertyOf(StateClass, TEXT("MatchState")) });
		FTestWorld& Prompt = OpenClient(Server, TEXT("?Name=Ben"), { .bWaitForBody = false });
		Advance(2.0);
		ASSERT_TRUE(Prompt->GetGameState<AKRGameState>()->AreClientSubsystemsValid());
		ASSERT_FALSE(Prompt->HasBegunPlay());
		while (Begin.ReleaseNext())
		{
		}
		Advance(3.0);

		const std::vector<FString> Expected = GetKnowledge(Prompt), Found = GetKnowledge(Late);
		EXPECT_EQ(DescribeMissing(Expected, Found), FString());
		EXPECT_EQ(DescribeMissing(Found, Expected), FString());
		EXPECT_EQ(DescribeDifferentViews(*this, Server, Late, Prompt), FString());

		EXPECT_EQ(AKRVehicleSubsystem::Get(Late.Get())->GetVehicles().Num(), CountActors<AKRVehicle>(Late));
		EXPECT_EQ(AKRRailroadSubsystem::Get(Late.Get())->GetTracks().Num(), CountActors<AKRBuildableRailroadTrack>(Late));
		EXPECT_EQ(AKRPipeSubsystem::Get(Late.Get())->GetPipeNetworks().Num(), CountActors<AKRPipeNetwork>(Late));
		EXPECT_GT(CountActors<AKRVehicle>(Late), 0);
		for (const AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(Late))
		{
			EXPECT_EQ(Vehicle->GetMesh()->GetCustomPrimitiveDataFloat(KRCustomDataIndex::PrimaryColor), Paint.R) << TCHAR_TO_UTF8(*Vehicle->GetName());
		}
		const UKRMapMarkerRepresentation* const Shown = AKRMapManager::Get(Late.Get())->FindMapMarkerRepresentation(Marker);
		EXPECT_TRUE(Shown && Shown->GetRepresentationTexture());
		CloseWorld(Late);
		CloseWorld(Prompt);
		Advance(0.5);
	}
}

TEST_F(JoinSweep, TheContentOfAClientMaySpawnAndDestroyBuildingsOfItsOwnAtAnyTime)
{
	const FVector Site(0.0, 0.0, 5000.0);
	FTestWorld& Server = Open();
	Tick();
	FRandomStream Random(SeedOf(0));
	AKRGameState* const State = Server->GetGameState<AKRGameState>();
	FWithheldValues Subsystems(State, ShuffleSubsystems(State, Random));
	FTestWorld& Client = OpenClient(Server, FString(), { .bWaitForBody = false });
	ASSERT_TRUE(AdvanceUntil([&Client] { return Client->HasBegunPlay(); }));

	TArray<UClass*> Classes = VehicleClasses;
	Classes.Append(BuildingClasses);
	const auto SpawnOneOfEach = [&]
	{
		for (int32 Index = 0; Index < Classes.Num(); ++Index)
		{
			const FVector Place = Site + FVector(Index % 10 * 1500.0, Index / 10 * 1500.0, 0.0);
			Client->SpawnActor(Classes[Index], &Place);
		}
		Advance(0.5);
	};
	SpawnOneOfEach();
	while (Subsystems.ReleaseNext())
	{
	}
	Advance(1.0);
	SpawnOneOfEach();
	BuildOneOfEach(Server, Site + FVector(0.0, 0.0, 5000.0));
	Advance(0.5);

	// The client gives no numbers to pipe networks, because those are the server's.
	EXPECT_EQ(AKRPipeSubsystem::Get(Client.Get())->GetPipeNetworks().Num(), AKRPipeSubsystem::Get(Server.Get())->GetPipeNetworks().Num());
	for (AActor* const Actor : TActorRange<AActor>(Client))
	{
		if (Actor->HasAuthority() && Classes.Contains(Actor->GetClass()))
		{
			Actor->Destroy();
		}
	}
	Advance(0.5);
}
