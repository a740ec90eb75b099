/*
 * Plays a server and its clients together, changes the buildings, players and things on the
 * server, and then expects two clients to describe the same world. One of the two has stayed near,
 * while the other was far away or has joined late. The changes come from ViewSweep: ChangeSettings
 * finds setters through reflection and takes their values from Fill, and ChangeSomething picks one
 * of ten actions around a player. Both draw from the same random stream, so a new draw shifts the
 * values that follow it in a test. The tests worsen the network during the changes, but restore it
 * and let seconds pass before they compare.
 */
#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "Equipment/KRBuildGun.h"
#include "HandsFixture.h"
#include "KRGameState.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "SampleFactory.h"
#include "UObject/StructOnScope.h"
#include "UObject/UnrealType.h"
#include "SweepFixture.h"
#include "Walkers.h"
#include "SeedOf.h"

namespace
{
	/** Functions that no player reaches after the building has begun play. */
	const FException SettingsOfTheBuilder[] = {
		{ TEXT("SetBuildableHiddenInGame"), TEXT("Each machine hides buildings for itself.") },
		{ TEXT("SetLaunchAngle"), TEXT("Clients receive the angle only once.") },
	};
}

/** Compares what players see of the buildings of the content and of a working factory. */
class ViewSweep : public FSweepFixture
{
public:
	// The conditions are set by a static call and not on the fixture, so a test that ends early at
	// a failed ASSERT would hand its losses on to the next one.
	~ViewSweep() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** Calls each function that sets one simple value. */
	void ChangeSettings(AKRBuildable& Building)
	{
		// The range also walks through the parent classes, up to those of the engine. This is why
		// the owner of a function is checked below.
		for (UFunction* const Function : TFieldRange<UFunction>(Building.GetClass()))
		{
			// NumParms counts a return value too, so one parameter without a return value means
			// exactly one input. The owner check leaves out what AActor brings along, such as
			// SetActorHiddenInGame.
			const bool bIsSetter = Function->NumParms == 1 && !Function->GetReturnProperty() && Function->HasAnyFunctionFlags(FUNC_BlueprintCallable)
				&& !Function->HasAnyFunctionFlags(FUNC_Const | FUNC_Static | FUNC_Net) && Function->GetName().StartsWith(TEXT("Set"))
				&& Function->GetOwnerClass()->IsChildOf<AKRBuildable>() && !IsExcepted(Function->GetName(), SettingsOfTheBuilder);
			// This allocates and initialises the parameters as the function declares them, and
			// destroys them at the end of the round. An FText must be constructed before Fill may
			// assign to it.
			FStructOnScope Parameters(Function);
			// The first property is read only after bIsSetter has shown that there is one. A
			// function without parameters would have nothing to dereference.
			if (bIsSetter && Fill(**TFieldRange<FProperty>(Function).begin(), Parameters.GetStructMemory()))
			{
				Building.ProcessEvent(Function, Parameters.GetStructMemory());
			}
		}
	}

	/** Returns false for a type of which the test has no value. */
	bool Fill(const FProperty& Parameter, void* Parameters)
	{
		void* const Value = Parameter.ContainerPtrToValuePtr<void>(Parameters);
		if (const FBoolProperty* const Bool = CastField<FBoolProperty>(&Parameter))
		{
			Bool->SetPropertyValue(Value, Random.RandHelper(2) == 1);
		}
		else if (const FNumericProperty* const Number = CastField<FNumericProperty>(&Parameter))
		{
			// An enum stored as a plain byte is a numeric property as well, and gets 1 here.
			Number->IsFloatingPoint() ? Number->SetFloatingPointPropertyValue(Value, 0.5) : Number->SetIntPropertyValue(Value, int64(1));
		}
		else if (const FEnumProperty* const Enum = CastField<FEnumProperty>(&Parameter))
		{
			// The property of an enum class is not numeric itself. Its underlying property writes
			// the number to the same address.
			Enum->GetUnderlyingProperty()->SetIntPropertyValue(Value, int64(1));
		}
		else if (Parameter.IsA<FTextProperty>())
		{
			FTextProperty::SetPropertyValue(Value, FText::FromString(TEXT("Ada's")));
		}
		else
		{
			// Structs, objects, names and strings end here, and the caller then leaves the
			// function uncalled.
			return false;
		}
		return true;
	}

	// Moves the server's body of the client's player, so the client learns of it through
	// replication. The player must control a character at that moment, because CastChecked does
	// not accept a vehicle.
	void Put(const FTestWorld& Client, const FVector& Feet) const
	{
		FWalkerFixture::Place(CastChecked<ACharacter>(GetServerController(Client)->GetPawn()), Feet);
	}

	/** Changes a player or something around him. Returns what has changed. */
	const char* ChangeSomething(UWorld* Server, const FTestWorld& Player)
	{
		static const TCHAR* const Gear[] = { TEXT("Equipment/Desc_Mallet"), TEXT("Equipment/Desc_MarshStilts"), TEXT("Equipment/Desc_ReedMask"),
			TEXT("Equipment/Desc_Oilskin"), TEXT("Equipment/Desc_RattleBox"), TEXT("Travel/Desc_KettlePack"), TEXT("Weapons/Desc_Pepperpot") };
		// Body is the character on the server, and Own is the same one in the player's own client.
		// The build gun and the flashlight are operated through Own, as a player would do it, and
		// the rest happens on the server.
		AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(CastChecked<AKRPlayerController>(GetServerController(Player))->GetControlledCharacter());
		AKRCharacterPlayer* const Own = Cast<AKRCharacterPlayer>(FindOnClient(Player, Body));
		AKRWheeledVehicle* const Truck = FindActor<AKRWheeledVehicle>(Server);
		const FInventoryStack Clay(Random.RandRange(1, 20), LoadContentClass(TEXT("Items/Desc_Clay")));
		FFactoryCustomizationData Paint;
		Paint.SwatchDesc = LoadContentClass(FString::Printf(TEXT("Customization/Swatch_Slot%d"), Random.RandRange(1, 9)));
		switch (Random.RandHelper(10))
		{
		case 0:
		case 1: FHandsFixture::Slot(Body, FInventoryStack(1, LoadContentClass(Gear[Random.RandHelper(int32(std::size(Gear)))]))); return "new gear, ";
		case 2: Body->GetEquipmentSlot(EEquipmentSlot(Random.RandRange(1, 5)))->Empty(); return "less gear, ";
		case 3:
			// Works as a switch. If there was no build gun to put away, he takes it up, unless he
			// is driving or limp.
			if (!Own->UnequipBuildGun() && !Body->GetDrivenVehicle() && !Body->IsRagdolled())
			{
				Own->SetOverrideEquipment(Own->GetBuildGun());
			}
			return "build gun, ";
		case 4:
			if (!Body->IsRagdolled())
			{
				// Gets him out if he drives, and otherwise in. This case does nothing to a limp
				// player and the next one nothing to a driver, so neither begins during the other.
				Body->GetDrivenVehicle() ? Body->GetDrivenVehicle()->DriverLeave(false) : Truck->DriverEnter(Body);
			}
			return "truck, ";
		case 5:
			if (!Body->GetDrivenVehicle())
			{
				Body->RagdollCharacter(!Body->IsRagdolled());
			}
			return "fall, ";
		case 6: FHandsFixture::Hurt(Body, TEXT("Gas"), 5.f); return "wound, ";
		case 7: Own->ToggleFlashlight(); return "light, ";
		case 8:
			// One pickup goes before a new one comes, so repeated calls do not fill the place with
			// them.
			if (AKRItemPickup_Spawnable* const Pickup = FindActor<AKRItemPickup_Spawnable>(Server))
			{
				Pickup->Destroy();
			}
			AKRItemPickup_Spawnable::CreateItemDrop(
				nullptr, Server, Clay, Body->GetActorLocation() + FVector(Random.RandRange(200, 500), 0, 0), FRotator::ZeroRotator);
			return "pickup, ";
		// RandHelper(10) yields 0 to 9, so this is reached by 9 alone, while new gear has two
		// chances in ten.
		default:
			Truck->GetStorageInventory()->AddStack(Clay, true);
			Truck->SetCustomizationData_Native(Paint);
			return "cargo, ";
		}
	}

	// Each test has its own fixture object, and so starts this sequence from its beginning.
	FRandomStream Random{ SeedOf(1) };
};

TEST_F(ViewSweep, WhoWatchesWhoReturnsAndWhoJoinsSeeTheSameAfterAllHasChanged)
{
	constexpr double OutOfSight = 120000.0;
	FTestWorld& Server = Open(TEXT("?SampleFactory"));
	Tick();
	const FVector Site = FindActor<ASampleFactory>(Server)->GetActorLocation() + FVector(0.0, 0.0, 10.0);
	// Taken before anything else is built, because only these buildings may be dismantled later.
	// The perch must stay, or the traveller would fall.
	const TArray<AKRBuildable*> Factory = FindStandingBuildings(Server);
	ASSERT_FALSE(Factory.IsEmpty());
	BuildOneOfEach(Server, Site + FVector(0.0, 0.0, 5000.0));
	// The traveller stands on it, because there is no ground so far away.
	const AKRBuildable* const Perch = Build(Server, LoadContentClass(TEXT("Buildables/Build_Depot")), Site + FVector(0.0, OutOfSight, 0.0));
	FTestWorld& Watcher = JoinAt(Server, Site, TEXT("?Name=Ada"));
	FTestWorld& Traveller = JoinAt(Server, Site, TEXT("?Name=Ben"));
	Advance(60.0);
	Put(Traveller, FVector(Site.X, Site.Y + OutOfSight, Perch->GetComponentsBoundingBox().Max.Z));
	Advance(5.0);

	FFactoryCustomizationData Paint;
	Paint.SwatchDesc = LoadContentClass(TEXT("Customization/Swatch_Slot3"));
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.4, .Seed = SeedOf(3) });
	for (AKRBuildable* const Building : FindStandingBuildings(Server))
	{
		ChangeSettings(*Building);
		Building->SetCustomizationData_Native(Paint);
		if (Factory.Contains(Building) && Random.RandHelper(10) == 0 && IKRDismantleInterface::Execute_CanDismantle(Building))
		{
			IKRDismantleInterface::Execute_Dismantle(Building);
		}
	}
	AKRGameState::Get(Server.Get())->Server_SetBuildableLightColorSlot(0, FLinearColor::Blue);
	// The traveller is still away during these seconds, so he misses the changes as they happen
	// and has to catch up on his return.
	Advance(5.0);
	Put(Traveller, Site);
	for (const int32 Seed : { 1, 7, 8 })
	{
		// On a bad line, buildings may arrive before the subsystems that they need.
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.4, .Seed = SeedOf(Seed) });
		FTestWorld& Latecomer = JoinAt(Server, Site, TEXT("?Name=Cy"));
		// The line is bad only while he joins. The following seconds on a good one let what was
		// lost be sent again.
		NetSockets::SetLocalConditions(FNetLineConditions());
		Advance(5.0);
		EXPECT_EQ(DescribeDifferentViews(*this, Server, Watcher, Latecomer), FString()) << "for the latecomer " << Seed;
		CloseWorld(Latecomer);
		Advance(0.5);
	}
	EXPECT_EQ(DescribeDifferentViews(*this, Server, Watcher, Traveller), FString());
}

TEST_F(ViewSweep, WhoWatchesBuildingsBeingPlacedSeesThemAsWhoJoinsLater)
{
	const FVector Site(5000.0, 5000.0, 100.0);
	FTestWorld& Server = Open();
	FTestWorld& Watcher = JoinAt(Server, Site, TEXT("?Name=Ada"));
	Advance(1.0);
	BuildOneOfEach(Server, Site + FVector(0.0, 0.0, 5000.0), GetServerController(Watcher)->GetPawn());
	const auto IsAppearing = [](UWorld* World)
	{ return FindStandingBuildings(World).ContainsByPredicate([](const AKRBuildable* Building) { return Building->IsPlayingBuildEffect(); }); };
	// Without this, the test could pass although the watcher never saw a building appear.
	EXPECT_TRUE(AdvanceUntil([&] { return IsAppearing(Watcher); }));
	EXPECT_TRUE(AdvanceUntil([&] { return !IsAppearing(Server) && !IsAppearing(Watcher); }));
	FTestWorld& Latecomer = JoinAt(Server, Site, TEXT("?Name=Ben"));
	Advance(5.0);
	EXPECT_EQ(DescribeDifferentViews(*this, Server, Watcher, Latecomer), FString());
}

TEST_F(ViewSweep, WhoComesBackSeesPlayersAndThingsAsWhoHasStayed)
{
	constexpr int32 NumJourneys = 12;
	constexpr double Reach = 30000.0;
	FTestWorld& Server = Open(TEXT("?SampleFactory"));
	Tick();
	const FVector Site = FindActor<ASampleFactory>(Server)->GetActorLocation() + FVector(0.0, 0.0, 10.0);
	TArray<FVector> FarPlaces = { FVector(0.0, 32000.0, 10.0), FVector(-45000.0, 45000.0, 10.0) }; // There, he loses sight of bodies and things.
	for (const double Distance : { 73000.0, 78000.0, 120000.0 }) // There, of some buildings or all.
	{
		const AKRBuildable* const Perch = Build(Server, LoadContentClass(TEXT("Buildables/Build_Depot")), Site + FVector(0.0, Distance, 0.0));
		FarPlaces.Add(FVector(Site.X, Site.Y + Distance, Perch->GetComponentsBoundingBox().Max.Z));
	}
	FTestWorld& Player = JoinAt(Server, Site + FVector(500.0, 0.0, 0.0), TEXT("?Name=Ada"));
	FTestWorld& Watcher = JoinAt(Server, Site, TEXT("?Name=Ben"));
	FTestWorld& Traveller = JoinAt(Server, Site, TEXT("?Name=Cy"));
	Advance(10.0);
	// Leaves out what is 300 metres or more from the site, and with it the perches, the nearest of
	// which is 730 metres away.
	const auto IsNear = [&Site](AActor& Actor) { return FVector::Dist(Actor.GetActorLocation(), Site) < Reach; };
	// Each journey goes on from the state that the last one has left, so the first failure ends
	// the test.
	for (int32 Journey = 0; Journey < NumJourneys && !HasFailure(); ++Journey)
	{
		std::string Changes;
		const auto Change = [&](int32 Num)
		{
			for (int32 Index = 0; Index < Num; ++Index)
			{
				Changes += ChangeSomething(Server, Player);
				// Waits between zero and one second, in steps of 0.2. After a wait of zero, the
				// next change falls into the same moment.
				Advance(0.2 * Random.RandHelper(6));
			}
		};
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.05, .Loss = 0.1, .Seed = SeedOf(Journey + 1) });
		Change(Random.RandHelper(3));
		Put(Traveller, FarPlaces[Random.RandHelper(FarPlaces.Num())]);
		Changes += "he goes, ";
		Change(Random.RandHelper(5));
		Put(Traveller, Site);
		Changes += "he comes, ";
		Change(Random.RandHelper(4));
		NetSockets::SetLocalConditions({});
		Advance(4.0);
		// A failure prints the actions in their order, such as "new gear, he goes, truck, he
		// comes, ".
		EXPECT_EQ(DescribeDifferentViews(*this, Server, Watcher, Traveller, IsNear), FString()) << Changes;
		for (const FTestWorld* const Client : { &Watcher, &Traveller })
		{
			// BuildAABB takes half the size, so the box reaches 15000 to each side. Its corners
			// are about 26000 from the site, and thus within Reach.
			EXPECT_EQ(DescribeWrongThings(Server, *Client, FBox::BuildAABB(Site, FVector(Reach / 2.0))), FString()) << Changes;
		}
	}
}

TEST_F(ViewSweep, AWindowShowsWhatTheServerHas)
{
	FTestWorld& Server = Open(TEXT("?SampleFactory"));
	Advance(90.0);
	FTestWorld& Client = JoinAt(Server, FindActor<ASampleFactory>(Server)->GetActorLocation());
	AKRCharacterPlayer* const User = CastChecked<AKRCharacterPlayer>(GetServerController(Client)->GetPawn());
	TSet<UClass*> Seen;
	for (AKRBuildable* const Building : FindStandingBuildings(Server))
	{
		bool bIsSeen = false;
		// Add reports whether the class was there already, so one building of each class is
		// opened.
		Seen.Add(Building->GetClass(), &bIsSeen);
		if (!bIsSeen)
		{
			// GetExtent is half the size. With a half depth of 400, he is put 500 from the
			// building's location, outside its box.
			Put(Client, Building->GetActorLocation() + FVector(0.0, Building->GetComponentsBoundingBox().GetExtent().Y + 100.0, 0.0));
			IKRUseableInterface::Execute_RegisterInteractingPlayer(Building, User);
			Advance(1.0);
			EXPECT_EQ(DescribeWrongWindow(*this, Client, Building), FString());
			IKRUseableInterface::Execute_UnregisterInteractingPlayer(Building, User);
		}
	}
	// Guards the loop above, which would also pass if it had found few buildings or none.
	EXPECT_GT(Seen.Num(), 20);
}
