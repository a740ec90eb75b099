#include "TestBuildGun.h"

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/NetConnection.h"
#include "HologramFrame.h"
#include "Progression/KRRecipe.h"
#include "UObject/CoreNet.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(TestBuildGun)

ATestBuildGun* ATestBuildGun::GiveTo(AKRCharacterPlayer* Character)
{
	FActorSpawnParameters Parameters;
	Parameters.Owner = Character;
	Parameters.Instigator = Character;
	ATestBuildGun* const Gun = Character->GetWorld()->SpawnActor<ATestBuildGun>(Parameters);
	AKRCharacterPlayer::OnPersistentEquipmentActivated.Broadcast(Character, Gun);
	return Gun;
}

AKRHologram* ATestBuildGun::Hold(const TCHAR* Recipe)
{
	HoldRecipe(LoadContentClass(Recipe));
	return Hologram;
}

void ATestBuildGun::HoldRecipe(UClass* Recipe)
{
	if (Hologram)
	{
		Hologram->Destroy();
	}
	Hologram = AKRHologram::SpawnHologramFromRecipe(Recipe, this, FVector::ZeroVector, GetInstigator());
}

void ATestBuildGun::AimAt(const FVector& Target, const FVector& Eye) { RunHologramFrame(*Hologram, TraceAim(GetWorld(), Eye, Target), GetBuilderInventory()); }

UKRInventoryComponent* ATestBuildGun::GetBuilderInventory() const { return GetInstigatorCharacter()->GetInventory(); }

UPackageMap* ATestBuildGun::GetPackageMap() const { return GetNetConnection()->PackageMap; }

FConstructHologramMessage ATestBuildGun::MakeMessage()
{
	FConstructHologramMessage Message;
	Message.ConstructionID = AKRBuildableSubsystem::Get(GetWorld())->GetNewNetConstructionID();
	Message.Recipe = Hologram->GetRecipe();
	Hologram->WriteConstructMessage(Message, GetPackageMap());
	return Message;
}

FNetConstructionID ATestBuildGun::RequestBuild()
{
	const FConstructHologramMessage Message = MakeMessage();
	AKRBuildableSubsystem::Get(GetWorld())->SpawnPendingConstructionHologram(Message.ConstructionID, Hologram, this);
	Server_Build(Message);
	return Message.ConstructionID;
}

bool ATestBuildGun::Receive(const FConstructHologramMessage& Message)
{
	if (!Hologram || Hologram->GetRecipe() != Message.Recipe)
	{
		HoldRecipe(Message.Recipe);
	}
	Hologram->ResetConstructDisqualifiers();
	if (!Hologram->ReadConstructMessage(Message, GetPackageMap()))
	{
		return false;
	}
	Hologram->ValidatePlacementAndCost(GetBuilderInventory());
	return true;
}

void ATestBuildGun::Server_Build_Implementation(const FConstructHologramMessage& Message)
{
	FNetConstructionID Id = Message.ConstructionID;
	if (!Receive(Message) || !Hologram->CanConstruct())
	{
		Client_Refuse(Id);
		return;
	}
	AKRBuildableSubsystem::Get(GetWorld())->GetNewNetConstructionID(Id);
	TArray<AActor*> BuiltByChildren;
	Hologram->Construct(BuiltByChildren, Id);
}

void ATestBuildGun::Client_Refuse_Implementation(FNetConstructionID Id) { AKRBuildableSubsystem::Get(GetWorld())->RemovePendingConstructionHologram(Id); }
