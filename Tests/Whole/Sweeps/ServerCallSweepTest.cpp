#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Engine/NetConnection.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "HostileArguments.h"
#include "Equipment/KREquipment.h"
#include "Inventory/KRInventoryComponent.h"
#include "MachineCalls.h"
#include "Misc/ConfigCacheIni.h"
#include "NetworkAudit.h"
#include "SampleFactory.h"
#include "SweepFixture.h"
#include "Trains.h"
#include "TransportCalls.h"
#include "UObject/StructOnScope.h"
#include "UObject/UObjectHash.h"
#include "UObject/UObjectIterator.h"
#include "Walkers.h"
#include "WindowCalls.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunState.h"
#include "Equipment/KRWeapon.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Progression/KRRecipe.h"
#include "SeedOf.h"

namespace
{
	/** The classes with server calls of which a client that has just joined owns no object, with the reason. */
	const TMap<FString, const TCHAR*> ClassesThatNoClientOwns = {
		{ TEXT("KRAdminInterface"), TEXT("Only an administrator has one, who may end the session. Tests/Online/Online tries its calls without the right.") },
		{ TEXT("KRCheatManager"), TEXT("Only a player with cheats owns one. Tests/Debug/Cheats calls all of it with rubbish.") },
		{ TEXT("KRGameState"), TEXT("The game state has no owner, so only the server itself can make its calls.") },
		{ TEXT("ChaosWheeledVehicleMovementComponent"), TEXT("A player owns it only while he drives. The tests of the vehicles send it hostile values.") },
		{ TEXT("KRDriveablePawn"), TEXT("A player owns it only while he drives. The tests of the vehicles send it hostile values.") },
		{ TEXT("KRLocomotiveMovementComponent"), TEXT("A player owns it only while he drives. The tests of the trains send it hostile values.") },
		{ TEXT("KRPipeBuilder"), TEXT("A player owns it only while he drives. Tests/Equipment/Carried forges its driver's aim.") },
		{ TEXT("KRWheeledVehicle"), TEXT("A player owns it only while he drives. The tests of the vehicles send it hostile values.") },
		{ TEXT("KRWheeledVehicleMovementComponent"), TEXT("A player owns it only while he drives. The tests of the vehicles send it hostile values.") },
		{ TEXT("KRStartingPod"), TEXT("A player owns it only while he lands, and its one call has no arguments.") },
	};

	/** The buildings whose windows make the calls of UMachineCalls. In front of any other building, the server ignores these calls. */
	const TMap<FString, const TCHAR*> BuildingsOfCalls = {
		{ TEXT("Server_SetStandby"), TEXT("Machines/Build_Roller") },
		{ TEXT("Server_SetProductionBoost"), TEXT("Machines/Build_Roller") },
		{ TEXT("Server_SetPriority"), TEXT("Power/Build_LoadShedder") },
		{ TEXT("Server_SetSortRules"), TEXT("Conveyors/Build_Sorter") },
		{ TEXT("Server_SetFlowLimit"), TEXT("Pipes/Build_Valve") },
		{ TEXT("Server_FlushPipes"), TEXT("Pipes/Build_Cistern") },
		{ TEXT("Server_SwitchLight"), TEXT("Power/Build_LampDesk") },
		{ TEXT("Server_SetLight"), TEXT("Power/Build_LampDesk") },
		{ TEXT("Server_MixLightColor"), TEXT("Power/Build_LampDesk") },
		{ TEXT("Server_SetDefaultExit"), TEXT("Pipes/Build_TubeFork") },
		{ TEXT("Server_SetSupply"), TEXT("Creative/Build_ItemSpawner") },
		{ TEXT("Server_SetDrain"), TEXT("Creative/Build_FluidSink") },
		{ TEXT("Server_SetPressure"), TEXT("Creative/Build_FluidSpawner") },
		{ TEXT("Server_SetFlowing"), TEXT("Creative/Build_FluidSpawner") },
	};

	/**
	 * The states of the attacker's build gun while he sends a call; without the gun, he uses a building. Most calls of the gun and of the windows
	 * return at once in the wrong posture.
	 */
	constexpr EBuildGunState Postures[] = { EBuildGunState::BGS_NONE, EBuildGunState::BGS_BUILD, EBuildGunState::BGS_DISMANTLE, EBuildGunState::BGS_PAINT };
	constexpr int32 NumPostures = UE_ARRAY_COUNT(Postures);

	bool DependsOnPosture(const UFunction& Call)
	{
		const UClass* const Class = Call.GetOwnerClass();
		return Class == AKRCharacterPlayer::StaticClass() || Class == AKREquipment::StaticClass() || Class == AKRBuildGun::StaticClass()
			|| Class->IsChildOf<UKRBuildGunState>() || Class == UWindowCalls::StaticClass() || Class == UTransportCalls::StaticClass()
			|| Class == UMachineCalls::StaticClass();
	}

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

	/** Returns the sections of the configuration that list a call. The one with the calls that are not rationed may list whole classes. */
	TArray<FString> FindKinds(const UFunction& Call)
	{
		TArray<FString> Kinds;
		const FString Class = Call.GetOwnerClass()->GetName();
		for (const TCHAR* Kind : { TEXT("Shared"), TEXT("Latest"), TEXT("File"), TEXT("Request"), TEXT("Work"), TEXT("Unrationed") })
		{
			const auto AddIfListed = [&](const TCHAR* Key, const TCHAR* Value)
			{
				TArray<FString> Names;
				FString(Value).ParseIntoArrayWS(Names);
				if (Class == Key && (Names.Contains(Call.GetName()) || (Names.Contains(TEXT("*")) && FString(Kind) == TEXT("Unrationed"))))
				{
					Kinds.Add(Kind);
				}
			};
			GConfig->ForEachEntry(AddIfListed, *(FString(TEXT("ServerCalls.")) + Kind), GEngineIni);
		}
		return Kinds;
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
}

TEST(ServerCalls, EachStandsInOneListThatTellsWhetherItIsRationed)
{
	int32 NumCalls = 0;
	for (const UClass* Class : TObjectRange<UClass>())
	{
		for (const UFunction* Call : TFieldRange<UFunction>(Class, EFieldIterationFlags::None))
		{
			if (Call->HasAnyFunctionFlags(FUNC_NetServer) && !Class->GetPathName().StartsWith(TEXT("/Script/Test")))
			{
				EXPECT_EQ(FindKinds(*Call).Num(), 1) << "Config/Engine/ServerCalls.ini has to list " << TCHAR_TO_UTF8(*Call->GetPathName()) << " once.";
				++NumCalls;
			}
		}
	}
	EXPECT_GT(NumCalls, 200);
}

/** A hostile client sends every server call in the sample factory, beside an honest one. */
class ServerCallSweep : public TSlicedSweep<FSweepFixture>
{
public:
	static constexpr int32 NumTriesPerCall = 48;

	void SetUp() override
	{
		Server = &Open(TEXT("?SampleFactory"));
		Advance(20.0);
		Site = FindActor<ASampleFactory>(*Server)->GetActorLocation();
		Exhibits.SetNum(BuildingClasses.Num());
		Stand = Site + FVector(0.0, 4500.0, 0.0);
		Honest = &JoinWithItems(Site);
	}

	/** Lets a player join under a new name, so that he gets a new body. */
	FTestWorld& JoinWithItems(const FVector& Feet)
	{
		FTestWorld& Client = JoinAt(*Server, Feet + FVector(0.0, 0.0, 100.0), FString::Printf(TEXT("?Name=Guest%d"), ++NumNames));
		AKRCharacterPlayer* const Character = GetServerCharacter(Client);
		for (const TCHAR* Item : { TEXT("Items/Desc_TinPlate"), TEXT("Items/Desc_Clay") })
		{
			Character->GetInventory()->AddStack(FInventoryStack(50, LoadContentClass(Item)));
		}
		// Only what is equipped reaches the client.
		for (const TCHAR* Tool : { TEXT("Equipment/Equip_Food"), TEXT("Equipment/Equip_Garland"), TEXT("Equipment/Equip_SteamSaw"),
				 TEXT("Equipment/Equip_HandDrill"), TEXT("Equipment/Equip_RattleBox"), TEXT("Weapons/Equip_HeronRifle"), TEXT("Weapons/Equip_PitchSling"),
				 TEXT("Weapons/Equip_EelSpear"), TEXT("Travel/Equip_LodeHarness"), TEXT("Travel/Equip_KettlePack"), TEXT("Travel/Equip_ThistleSail"),
				 TEXT("Travel/Equip_WireTrolley"), TEXT("Travel/Equip_FoldedGig"), TEXT("Map/Equip_SeekerBell") })
		{
			AKREquipment* const Equipment = Character->SpawnEquipment(LoadContentClass(Tool), Character);
			Character->EquipEquipment(Equipment);
			FKRWeaponItemState Magazine;
			Magazine.CurrentAmmoCount = 50;
			Magazine.CurrentAmmunitionClass = LoadContentClass(TEXT("Weapons/Desc_PitchPot"));
			Equipment->LoadFromItemState(Magazine);
		}
		BuildMissingExhibits();
		Advance(1.0, 0.1f);
		return Client;
	}

	/** Removes the attacker's body too, or the server would move one more with each call. */
	void Leave(FTestWorld& Attacker)
	{
		CloseWorld(Attacker);
		Tick();
		for (TActorIterator<AKRCharacterPlayer> It(*Server); It; ++It)
		{
			if (*It != GetServerCharacter(*Honest))
			{
				It->Destroy();
			}
		}
	}

	/** Returns null for a client without a body or without a connection. */
	AKRCharacterPlayer* GetServerCharacter(const FTestWorld& Client) const
	{
		return GetServerController(Client) ? Cast<AKRCharacterPlayer>(GetServerController(Client)->GetPawn()) : nullptr;
	}
	UKRInventoryComponent* GetInventory(const FTestWorld& Client) const { return GetServerCharacter(Client)->GetInventory(); }

	/**
	 * Puts a new thing with a window in front of the attacker, and turns his view to it: the building that a call is for, or else an engine on a track
	 * of its own or one of several buildings.
	 */
	void FaceNewThing(FTestWorld& Attacker, const UFunction& Call, FRandomStream& Random)
	{
		for (const TWeakObjectPtr<AActor>& Old : { Faced, FacedTrack })
		{
			if (Old.IsValid())
			{
				ExpectFiniteSavedValues(Old.Get());
				Old->Destroy();
			}
		}
		FWalkerFixture::Place(GetServerCharacter(Attacker), Stand);
		Attacker.GetPlayer()->SetControlRotation(FRotator(-35.0, 0.0, 0.0));
		if (const TCHAR* const* const Building = BuildingsOfCalls.Find(Call.GetName()))
		{
			Faced = BuildInFront(LoadContentClass(*Building));
			const FVector Eyes = GetServerCharacter(Attacker)->GetPawnViewLocation();
			Attacker.GetPlayer()->SetControlRotation((Faced->GetComponentsBoundingBox().GetCenter() - Eyes).Rotation());
		}
		else if (Random.RandHelper(3) == 0)
		{
			const FVector Middle = Stand + FVector(250.0, 0.0, 0.0), HalfTrack(0.0, 3000.0, 0.0);
			AKRBuildableRailroadTrack* const Track = LayTrack(*Server, Middle - HalfTrack, Middle + HalfTrack);
			FacedTrack = Track;
			Faced = PlaceTrain(Track, HalfTrack.Y, TEXT("D"))->GetFirstVehicle();
		}
		else
		{
			const TCHAR* const Kinds[] = { TEXT("Machines/Build_Roller"), TEXT("Inventory/Build_HandBench"), TEXT("Power/Build_KnifeSwitch"),
				TEXT("Travel/Build_MistGate"), TEXT("Drones/Build_Dovecote") };
			Faced = BuildInFront(LoadContentClass(Kinds[Random.RandHelper(UE_ARRAY_COUNT(Kinds))]));
		}
		Advance(0.3, 0.1f);
	}

	AKRBuildable* BuildInFront(UClass* Class)
	{
		const double HalfDepth = GetDefault<AKRBuildable>(Class)->GetCombinedClearanceBox().GetExtent().X;
		return Build(*Server, Class, Stand + FVector(HalfDepth + 70.0, 0.0, 0.0));
	}

	/** Lets the attacker take a posture by honest play. His earlier calls may have made that impossible, for example by killing him. */
	void TakePosture(FTestWorld& Attacker, EBuildGunState Posture, const UFunction& Call, FRandomStream& Random)
	{
		AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>(Attacker.GetPlayer()->GetPawn());
		const AKRCharacterPlayer* const OnServer = GetServerCharacter(Attacker);
		if (!Character || !OnServer || !OnServer->IsAliveAndWell())
		{
			return;
		}
		Character->UnequipBuildGun();
		FaceNewThing(Attacker, Call, Random);
		UWindowCalls* const Windows = UKRRemoteCallObject::GetOfFirstPlayer<UWindowCalls>(Attacker);
		const TCHAR* const Recipes[] = { TEXT("Machines/Recipe_Smelter"), TEXT("Conveyors/Recipe_BeltCanvas"), TEXT("Architecture/Recipe_Slab") };
		switch (Posture)
		{
		case EBuildGunState::BGS_BUILD: Character->HotKeyRecipe(LoadContentClass(Recipes[Random.RandHelper(UE_ARRAY_COUNT(Recipes))])); break;
		case EBuildGunState::BGS_DISMANTLE: Character->HotKeyDismantle(); break;
		case EBuildGunState::BGS_PAINT: Character->HotKeyPaint(LoadContentClass(TEXT("Customization/Recipe_Finish_Gloss"))); break;
		default: Windows->Server_BeginUse(Cast<AActor>(FindOnClient(Attacker, Faced.Get())));
		}
		const auto HasPosture = [&]
		{ return Posture == EBuildGunState::BGS_NONE ? Windows->GetUsedActor() != nullptr : OnServer->GetBuildGun()->IsInState(Posture); };
		if (AdvanceUntil(HasPosture, 1.0, 0.1f))
		{
			PosturesTaken.Add(Posture);
		}
		else if (Posture == EBuildGunState::BGS_NONE)
		{
			EXPECT_FALSE(BuildingsOfCalls.Contains(Call.GetName())) << "The attacker could not open " << TCHAR_TO_UTF8(*GetNameSafe(Faced.Get()));
		}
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
		FRandomStream Random(SeedOf(int32(GetTypeHash(Call->GetPathName()))));
		FTestWorld* Attacker = &JoinWithItems(Stand);
		const int32 NumTries = Call->NumParms > 0 ? NumTriesPerCall : 2 * NumPostures;
		for (int32 Try = 0; Try < NumTries; ++Try)
		{
			if (Try * NumPostures % NumTries == 0 && DependsOnPosture(*Call))
			{
				TakePosture(*Attacker, Postures[Try * NumPostures / NumTries], *Call, Random);
			}
			TArray<UObject*> Targets;
			if (!AdvanceUntil([&] { return !(Targets = GetOwnedObjects(*Attacker, Call->GetOwnerClass())).IsEmpty(); }, 10.0))
			{
				ADD_FAILURE() << "The client owns no object with this call. Give it one, or list the class in ClassesThatNoClientOwns.";
				break;
			}
			if (!SendHostileCall(*Attacker, Targets[Try % Targets.Num()], Call, Random))
			{
				Leave(*Attacker);
				Attacker = &JoinWithItems(Stand);
			}
		}
		for (TActorIterator<AActor> It(Server->Get()); It; ++It)
		{
			ExpectFiniteSavedValues(*It);
		}
		Leave(*Attacker);
	}

	/** Sends some calls at once, in an order that no honest client would find. */
	void SendMixedCalls(FTestWorld& Attacker, const TArray<UFunction*>& Calls, FRandomStream& Random)
	{
		for (int32 NumLeft = 1 + Random.RandHelper(8); NumLeft > 0; --NumLeft)
		{
			UFunction* const Call = Calls[Random.RandHelper(Calls.Num())];
			const TArray<UObject*> Targets = GetOwnedObjects(Attacker, Call->GetOwnerClass());
			if (!Targets.IsEmpty())
			{
				Trace += TCHAR_TO_UTF8(*(Call->GetName() + TEXT(" ")));
				FStructOnScope Parameters(Call);
				FHostileArguments(Attacker, Random).FillMembers(Call, Parameters.GetStructMemory());
				Targets[Random.RandHelper(Targets.Num())]->ProcessEvent(Call, Parameters.GetStructMemory());
			}
		}
	}

	FTestWorld* Server = nullptr;
	FTestWorld* Honest = nullptr;
	FVector Site;
	/** Where the attacker stands, beside the factory, and what is in front of him: a building, or an engine on its track. */
	FVector Stand;
	TWeakObjectPtr<AActor> Faced, FacedTrack;
	TSet<EBuildGunState> PosturesTaken;
	/** One for each of BuildingClasses. A lightweight class has none, because it has no actor that a client could name. */
	TArray<TWeakObjectPtr<AKRBuildable>> Exhibits;
	int32 NumDoomed = 0;
	int32 NumNames = 0;
	std::string Trace; // the calls that the attacker has mixed
};

INSTANTIATE_TEST_SUITE_P(Slice, ServerCallSweep, testing::Range(0, NumSweepSlices));

TEST_P(ServerCallSweep, TheServerOutlivesHostileArgumentsAndAnHonestClientPlaysOn)
{
	// An attacker may unlock more inventory slots for all players. The honest inventory is large enough not to grow.
	GetInventory(*Honest)->Resize(100);
	const FSavedValues Belongings = GetSavedValues(GetInventory(*Honest));
	for (UFunction* const Call : TakeSlice(GetServerCalls()))
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Call->GetPathName()));
		Attack(Call);
		ASSERT_TRUE(IsAnswered(*Honest));
		EXPECT_EQ(DescribeDifferences(Belongings, GetSavedValues(GetInventory(*Honest))), FString());
	}
	EXPECT_GT(NumDoomed, 0);
	EXPECT_EQ(PosturesTaken.Num(), NumPostures);

	const FVector Place = Site - FVector(0.0, 0.0, 3000.0);
	SpawnBuilding(*Server, TEXT("Buildables/Build_Depot"), Place);
	Advance(2.0);
	EXPECT_TRUE(FindBuildableAt(*Honest, Place));
	EXPECT_TRUE(NetworksMatchConnections(*Server));

	// Among the calls are those by which players change buildings. Who has watched must see the same as who comes now.
	FTestWorld& Latecomer = JoinAt(*Server, Site, TEXT("?Name=Late"));
	Advance(5.0);
	// The factory's truck drives out of their sight. Each of them then keeps what he has seen of it last.
	const auto IsNear = [this](AActor& Actor) { return FVector::Dist(Actor.GetActorLocation(), Site) < 30000.0; };
	EXPECT_EQ(DescribeDifferentViews(*this, *Server, *Honest, Latecomer, IsNear), FString());
	CloseWorld(Latecomer);

	CloseWorld(*Honest);
	FTestWorld& Loaded = Restart(*Server);
	Advance(1.0);
	EXPECT_TRUE(FindBuildableAt(Loaded, Place));
	EXPECT_TRUE(NetworksMatchConnections(Loaded));
}

TEST_P(ServerCallSweep, TheServerOutlivesCallsInAnyOrder)
{
	GetInventory(*Honest)->Resize(100);
	const FSavedValues Belongings = GetSavedValues(GetInventory(*Honest));
	const TArray<UFunction*> Calls = GetServerCalls();
	FRandomStream Random(SeedOf(GetParam()));
	constexpr int32 NumVisits = 10, NumRounds = 20;
	for (int32 Visit = 0; Visit < NumVisits; ++Visit)
	{
		Trace.clear();
		FTestWorld& Attacker = JoinWithItems(Stand);
		for (int32 Round = 0; Round < NumRounds && GetServerController(Attacker); ++Round)
		{
			SendMixedCalls(Attacker, Calls, Random);
			Advance(0.1 * Random.RandHelper(4), 0.1f);
		}
		Leave(Attacker);
		ASSERT_TRUE(IsAnswered(*Honest)) << Trace;
		ASSERT_EQ(DescribeDifferences(Belongings, GetSavedValues(GetInventory(*Honest))), FString()) << Trace;
	}
	for (TActorIterator<AActor> It(Server->Get()); It; ++It)
	{
		ExpectFiniteSavedValues(*It);
	}
	EXPECT_TRUE(NetworksMatchConnections(*Server));
	CloseWorld(*Honest);
	FTestWorld& Loaded = Restart(*Server);
	Advance(1.0);
	EXPECT_TRUE(NetworksMatchConnections(Loaded));
}
