#pragma once

#include "Equipment/KRBuildGunBuild.h"

#include "TestBuildGun.generated.h"

/**
 * A build gun that a test aims by hand. It stays in its build state, and runs a frame only when the test aims it.
 *
 * The guns of the server and of the client choose their holograms and modes independently, until a request joins them. For a player who builds
 * by his keys, see Builders.h.
 */
UCLASS()
class ATestBuildGun : public AKRBuildGun
{
	GENERATED_BODY()

public:
	/** Spawns a gun for a character on the server, and lets it replicate with that character. */
	static ATestBuildGun* GiveTo(AKRCharacterPlayer* Character);

	void BeginPlay() override;
	void OnRep_Owner() override;
	void Tick(float DeltaSeconds) override {}
	void Server_SetCurrentBuildGunMode_Implementation(TSubclassOf<UKRBuildGunModeDescriptor> Mode) override {}

	/** Replaces the hologram in hand with a fresh one of a content recipe, such as "Machines/Recipe_Smelter", unturned. The gun keeps its mode. */
	AKRHologram* Hold(const TCHAR* Recipe);
	AKRHologram* GetHologram() const { return GetBuildState()->GetHologram(); }

	/** Runs one frame for an aim at a point, from straight above or from an eye. */
	void AimAt(const FVector& Target) { AimAt(Target, Target + FVector(0, 0, 1000)); }
	void AimAt(const FVector& Target, const FVector& Eye);

	/** On a client, writes the message for the hologram in hand. */
	FConstructHologramMessage MakeMessage() { return GetBuildState()->MakeConstructMessage(); }
	/** On a client, leaves a pending copy and asks the server to build, which takes the cost. The client keeps its hologram. */
	FNetConstructionID RequestBuild() { return GetBuildState()->SendConstructRequest(); }

	/** On the server, reads a message into the hologram in hand and validates that. Returns false if the message is malformed. */
	bool Receive(const FConstructHologramMessage& Message) { return GetBuildState()->TakeConstructMessage(Message) == EConstructMessageResult::Validated; }

	UKRInventoryComponent* GetBuilderInventory() const { return GetInventory(); }
	UPackageMap* GetPackageMap() const;

private:
	void EquipOnOwner();
};
