#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Engine/NetConnection.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "HostileArguments.h"
#include "Equipment/KREquipment.h"
#include "Inventory/KRInventoryComponent.h"
#include "NetworkAudit.h"
#include "SampleFactory.h"
#include "SweepFixture.h"
#include "UObject/CoreNet.h"
#include "UObject/StructOnScope.h"
#include "UObject/UObjectHash.h"
#include "UObject/UObjectIterator.h"

namespace
{
	/** The classes with server calls of which a client that has just joined owns no object, with the reason. */
	const TMap<FString, const TCHAR*> ClassesThatNoClientOwns = {
		{ TEXT("KRGameState"), TEXT("The game state has no owner, so only the server itself can make its calls.") },
		{ TEXT("KRStartingPod"), TEXT("A player owns it only while he lands, and its one call has no arguments.") },
	};

	/** Returns every server call that a class declares, sorted by path. */
	TArray<UFunction*> GetServerCalls()
	{
		TArray<UFunction*> Calls;
		for (const UClass* Class : TObjectRange<UClass>())
		{
			for (UFunction* Function : TFieldRange<UFunction>(Class, EFieldIterationFlags::None))
			{
				if (Function->HasAnyFunctionFlags(FUNC_NetServer) && !ClassesThatNoClientOwns.Contains(Class->GetName()))
				{
					Calls.Add(Function);
				}
			}
		}
		Calls.Sort([](const UFunction& A, const UFunction& B) { return A.GetPathName() < B.GetPathName(); });
		return Calls;
	}

	/** Returns the actors of a class that the client owns, and their subobjects of that class. */
	TArray<UObject*> GetOwnedObjects(UWorld* Client, const UClass* Class)
	{
		TArray<UObject*> Objects;
		for (TActorIterator<AActor> It(Client); It; ++It)
		{
			if (It->GetNetConnection())
			{
				Objects.Add(*It);
				GetObjectsWithOuter(*It, Objects);
			}
		}
		return Objects.FilterByPredicate([Class](const UObject* Object) { return IsValid(Object) && Object->IsA(Class); });
	}

	void ExpectFiniteSavedValues(const UObject* Object)
	{
		for (const auto& [Path, Value] : Object ? GetSavedValues(Object) : FSavedValues())
		{
			const bool bIsFinite = Value.Len() > 4 || !(Value.EndsWith(TEXT("nan")) || Value.EndsWith(TEXT("inf")));
			EXPECT_TRUE(bIsFinite) << TCHAR_TO_UTF8(*FString::Printf(TEXT("%s.%s is %s"), *Object->GetName(), *Path, *Value));
		}
	}
}

/** A hostile client sends every server call in the sample factory, beside an honest one. */
class ServerCallSweep : public FSweepFixture
{
public:
	static constexpr int32 NumTriesPerCall = 48;

	void SetUp() override
	{
		Server = &Open(TEXT("?SampleFactory"));
		Advance(20.0);
		Site = FindActor<ASampleFactory>(*Server)->GetActorLocation();
		Exhibits.SetNum(BuildingClasses.Num());
		Honest = &JoinWithItems();
	}

	FTestWorld& JoinWithItems()
	{
		FTestWorld& Client = JoinAt(*Server, Site);
		GetInventory(Client)->AddStack(FInventoryStack(10, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
		// Only what is equipped reaches the client.
		AKRCharacterPlayer* const Character = CastChecked<AKRCharacterPlayer>(GetServerController(Client)->GetPawn());
		for (const TCHAR* Tool : { TEXT("Equipment/Equip_Food"), TEXT("Equipment/Equip_Garland") })
		{
			Character->EquipEquipment(Character->SpawnEquipment(LoadContentClass(Tool), Character));
		}
		BuildMissingExhibits();
		Advance(1.0);
		return Client;
	}

	UKRInventoryComponent* GetInventory(const FTestWorld& Client) const
	{
		return CastChecked<AKRCharacterPlayer>(GetServerController(Client)->GetPawn())->GetInventory();
	}

	/** Keeps a building of every class beside the factory, so that each parameter finds a real object. */
	void BuildMissingExhibits()
	{
		for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
		{
			if (!Exhibits[Index].IsValid() && !GetDefault<AKRBuildable>(BuildingClasses[Index])->ShouldConvertToLightweight())
			{
				Exhibits[Index] = Build(*Server, BuildingClasses[Index], Site + FVector(Index % 10 * 1500.0, Index / 10 * 1500.0, 5000.0));
			}
		}
	}

	/** Returns the server's object for which a client's object stands, or null. */
	UObject* FindOnServer(const FTestWorld& Client, const UObject* Object) const
	{
		const FNetworkGUID Guid = Client.GetPlayer()->GetNetConnection()->PackageMap->GetNetGUIDFromObject(Object);
		return GetServerController(Client)->GetNetConnection()->PackageMap->GetObjectFromNetGUID(Guid, true);
	}

	/** Dismantles or destroys an object if it is an exhibit. The client does not know it yet when it sends its call. */
	void Doom(UObject* Object)
	{
		AKRBuildable* const Building = Cast<AKRBuildable>(Object);
		if (!Building || !Exhibits.Contains(Building))
		{
			return;
		}
		if (++NumDoomed % 2 == 0)
		{
			IKRDismantleInterface::Execute_Dismantle(Building);
		}
		else
		{
			Building->Destroy();
		}
	}

	/** Returns whether the server still answers a client. It has then also read all that the client sent before. */
	bool IsAnswered(FTestWorld& Client)
	{
		const FString Name = FString::Printf(TEXT("Player %d"), ++NumNames);
		Client.GetPlayer()->ServerChangeName(Name);
		const auto IsSettled = [&] { return !GetServerController(Client) || GetServerController(Client)->PlayerState->GetPlayerName() == Name; };
		return AdvanceUntil(IsSettled, 30.0) && GetServerController(Client);
	}

	/** Sends a call once with new arguments. Returns false if the server has dropped the client for it. */
	bool SendHostileCall(FTestWorld& Attacker, UObject* Target, UFunction* Call, FRandomStream& Random)
	{
		FStructOnScope Parameters(Call);
		FHostileArguments Arguments(Attacker, Random);
		Arguments.FillMembers(Call, Parameters.GetStructMemory());

		// All worlds of the process share the templates, so a call must never change one.
		TMap<UObject*, FSavedValues> Templates;
		TArray<TWeakObjectPtr<UObject>> Touched = { FindOnServer(Attacker, Target) };
		const bool bNamesDyingObjects = Random.RandHelper(4) == 0;
		for (UObject* const Object : Arguments.NamedObjects)
		{
			if (Object->IsTemplate())
			{
				Templates.Add(Object, GetSavedValues(Object));
			}
			else if (bNamesDyingObjects)
			{
				Doom(FindOnServer(Attacker, Object));
			}
			else
			{
				Touched.Add(FindOnServer(Attacker, Object));
			}
		}

		Target->ProcessEvent(Call, Parameters.GetStructMemory());
		const bool bIsAnswered = IsAnswered(Attacker);
		EXPECT_TRUE(bIsAnswered || !GetServerController(Attacker)) << "The server neither answers the client nor drops it.";
		for (const auto& [Template, Values] : Templates)
		{
			EXPECT_EQ(DescribeDifferences(Values, GetSavedValues(Template)), FString()) << TCHAR_TO_UTF8(*Template->GetPathName());
		}
		// The next try may overwrite what this one has stored.
		for (const TWeakObjectPtr<UObject>& Object : Touched)
		{
			ExpectFiniteSavedValues(Object.Get());
		}
		BuildMissingExhibits();
		return bIsAnswered;
	}

	/** Each call gets a new attacker and a seed of its own, so that its arguments do not depend on which other calls exist. */
	void Attack(UFunction* Call)
	{
		FRandomStream Random(int32(GetTypeHash(Call->GetPathName())));
		FTestWorld* Attacker = &JoinWithItems();
		for (int32 Try = 0; Try < (Call->NumParms > 0 ? NumTriesPerCall : 3); ++Try)
		{
			TArray<UObject*> Targets;
			if (!AdvanceUntil([&] { return !(Targets = GetOwnedObjects(*Attacker, Call->GetOwnerClass())).IsEmpty(); }, 10.0))
			{
				ADD_FAILURE() << "The client owns no object with this call. Give it one, or list the class in ClassesThatNoClientOwns.";
				break;
			}
			if (!SendHostileCall(*Attacker, Targets[Try % Targets.Num()], Call, Random))
			{
				CloseWorld(*Attacker);
				Attacker = &JoinWithItems();
			}
		}
		for (TActorIterator<AActor> It(Server->Get()); It; ++It)
		{
			ExpectFiniteSavedValues(*It);
		}
		CloseWorld(*Attacker);
	}

	FTestWorld* Server = nullptr;
	FTestWorld* Honest = nullptr;
	FVector Site;
	/** One for each of BuildingClasses. A lightweight class has none, because it has no actor that a client could name. */
	TArray<TWeakObjectPtr<AKRBuildable>> Exhibits;
	int32 NumDoomed = 0;
	int32 NumNames = 0;
};

TEST_F(ServerCallSweep, TheServerOutlivesHostileArgumentsAndAnHonestClientPlaysOn)
{
	// An attacker may unlock more inventory slots for all players. The honest inventory is large enough not to grow.
	GetInventory(*Honest)->Resize(100);
	const FSavedValues Belongings = GetSavedValues(GetInventory(*Honest));
	for (UFunction* const Call : GetServerCalls())
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Call->GetPathName()));
		Attack(Call);
		ASSERT_TRUE(IsAnswered(*Honest));
		EXPECT_EQ(DescribeDifferences(Belongings, GetSavedValues(GetInventory(*Honest))), FString());
	}
	EXPECT_GT(NumDoomed, 0);

	const FVector Place = Site - FVector(0.0, 0.0, 3000.0);
	SpawnBuilding(*Server, TEXT("Buildables/Build_Depot"), Place);
	Advance(2.0);
	EXPECT_TRUE(FindBuildableAt(*Honest, Place));
	EXPECT_TRUE(NetworksMatchConnections(*Server));

	CloseWorld(*Honest);
	FTestWorld& Loaded = Restart(*Server);
	Advance(1.0);
	EXPECT_TRUE(FindBuildableAt(Loaded, Place));
	EXPECT_TRUE(NetworksMatchConnections(Loaded));
}
