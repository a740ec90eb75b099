#pragma once

#include "Equipment/KRBuildGun.h"
#include "Hologram/KRConstructHologramMessage.h"

#include "TestBuildGun.generated.h"

class AKRHologram;
class UKRInventoryComponent;
class UPackageMap;

/** A build gun that a test aims by hand. It carries construct messages over its player's connection, and builds without taking the cost. */
// TODO(Equipment): the real build gun replaces this one.
UCLASS()
class ATestBuildGun : public AKRBuildGun
{
	GENERATED_BODY()

public:
	/** Spawns a gun for a character on the server, and lets it replicate with that character. */
	static ATestBuildGun* GiveTo(AKRCharacterPlayer* Character);

	/** Replaces the hologram in hand with one of a content recipe, such as "Machines/Recipe_Smelter". */
	AKRHologram* Hold(const TCHAR* Recipe);
	AKRHologram* GetHologram() const { return Hologram; }

	/** Runs one frame for an aim at a point, from straight above or from an eye. */
	void AimAt(const FVector& Target) { AimAt(Target, Target + FVector(0, 0, 1000)); }
	void AimAt(const FVector& Target, const FVector& Eye);

	/** On a client, writes the message for the hologram in hand. */
	FConstructHologramMessage MakeMessage();
	/** On a client, leaves a pending copy and asks the server to build. */
	FNetConstructionID RequestBuild();

	/** On the server, reads a message into the hologram in hand and validates that. Returns false if the message is malformed. */
	bool Receive(const FConstructHologramMessage& Message);

	UKRInventoryComponent* GetBuilderInventory() const;
	UPackageMap* GetPackageMap() const;

private:
	UFUNCTION(Server, Reliable)
	void Server_Build(const FConstructHologramMessage& Message);

	UFUNCTION(Client, Reliable)
	void Client_Refuse(FNetConstructionID Id);

	void HoldRecipe(UClass* Recipe);

	UPROPERTY()
	TObjectPtr<AKRHologram> Hologram;
};
