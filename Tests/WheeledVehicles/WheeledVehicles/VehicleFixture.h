/*
 * Sets up worlds in which vehicles can be parked, fuelled, blocked and driven through pressed
 * keys. Opening a world comes first, because it sets Server, on which parking, blocks and local
 * keys all work. Parking also lets simulated time pass, so that the returned vehicle has come down
 * on its wheels.
 */
#pragma once

#include "Progression/KRRecipeManager.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "YardFixture.h"

/** Vehicles on the obstacle course. They face away from its obstacles, along the negative X axis. */
class Vehicles : public FYardFixture
{
protected:
	static UClass* VehicleContent(const FString& Name) { return LoadContentClass(TEXT("WheeledVehicles/") + Name); }
	static UClass* Peat() { return LoadContentClass(TEXT("Generators/Desc_Peat")); }

	/* Asks the world that the vehicle belongs to, so the server's copy and a client's copy can
	   give different answers. The info must already have a representation there, since the
	   lookup's result is used directly. */
	static bool IsInCompass(const AKRWheeledVehicle* Vehicle)
	{
		return AKRActorRepresentationManager::Get(Vehicle->GetWorld())->FindActorRepresentation(Vehicle->GetInfo())->GetShouldShowInCompass();
	}

	void OpenCourse(ENetMode NetMode = NM_DedicatedServer)
	{
		Server = &OpenWorld(FWalkerFixture::CourseMap, { NetMode });
		AKRRecipeManager::Get(Server->Get())->AddAvailableRecipe(VehicleContent(TEXT("Recipe_Dray")));
	}

	AKRCharacterPlayer* OpenWithLocalPlayer()
	{
		OpenCourse(NM_Standalone);
		FString Error;
		Server->GetGameInstance()->CreateLocalPlayer(0, Error, true);
		/* The pause gives the pawn time to spawn, as CastChecked stops the program on null. */
		Advance(1.0);
		return CastChecked<AKRCharacterPlayer>(Server->GetPlayer()->GetPawn());
	}

	AKRWheeledVehicle* Park(const FVector& Location = FVector(-1000, 0, 20), double Yaw = 180, const TCHAR* Name = TEXT("Dray"))
	{
		const FTransform Transform(FRotator(0, Yaw, 0), Location);
		/* Spawning is deferred so that the recipe is set before play begins for the vehicle. */
		AKRWheeledVehicle* const Vehicle = (*Server)->SpawnActorDeferred<AKRWheeledVehicle>(VehicleContent(FString(TEXT("Vehicle_")) + Name), Transform);
		Vehicle->SetBuiltWithRecipe(VehicleContent(FString(TEXT("Recipe_")) + Name));
		Vehicle->FinishSpawning(Transform);
		Vehicle->GetFuelInventory()->AddStack(FInventoryStack(20, Peat()));
		Advance(1.5);
		return Vehicle;
	}

	/** Returns the middle of a vehicle's roof. */
	static FVector FindRoof(const AActor& Vehicle)
	{
		const FBox Bounds = Vehicle.GetComponentsBoundingBox();
		return FVector(Bounds.GetCenter().X, Bounds.GetCenter().Y, Bounds.Max.Z);
	}

	AActor* PutBlock(const FVector& Center, const FVector& Metres) const
	{
		AActor* const Block = (*Server)->SpawnActor<AActor>(LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(Center));
		/* Metres goes in as the scale, which fits a block that measures one metre a side. */
		Block->SetActorScale3D(Metres);
		return Block;
	}

	void Hold(const FTestKeys& Keys, const FKey& Key, double Seconds)
	{
		Keys.Press(Key);
		Advance(Seconds);
		Keys.Release(Key);
	}

	/* Each call makes a new object, so a key pressed through one may be released through another. */
	FTestKeys LocalKeys() { return FTestKeys(*this, Server->GetPlayer()); }

	/** Lets a player fall down, get up and get into the truck. The other players do not hear that he has got up. */
	void GetUpAndEnter(AKRCharacterPlayer* Player, AKRWheeledVehicle* Truck)
	{
		Player->RagdollCharacter(true);
		Advance(1.0);
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Player->RagdollCharacter(false);
		Advance(0.1);
		NetSockets::SetLocalConditions({});
		/* A failed assertion leaves only this helper, and the calling test goes on. */
		ASSERT_TRUE(Truck->DriverEnter(Player));
	}
};
