/*
 * Gives a character a build gun that works only as far as a test drives it. The gun equips itself
 * on the server and on the owning client. Holding a recipe then supplies a hologram, and each aim
 * runs one frame of the build state on it, since Tick does nothing.
 */
#include "TestBuildGun.h"

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/NetConnection.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "HologramFrame.h"
#include "Progression/KRRecipe.h"
#include "UObject/CoreNet.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(TestBuildGun)

ATestBuildGun* ATestBuildGun::GiveTo(AKRCharacterPlayer* Character)
{
	FActorSpawnParameters Parameters;
	Parameters.Owner = Character;
	ATestBuildGun* const Gun = Character->GetWorld()->SpawnActor<ATestBuildGun>(Parameters);
	AKRCharacterPlayer::OnPersistentEquipmentActivated.Broadcast(Character, Gun);
	return Gun;
}

void ATestBuildGun::BeginPlay()
{
	mDismantleStateClass = UKRBuildGunStateDismantle::StaticClass();
	Super::BeginPlay();
	EquipOnOwner();
}

void ATestBuildGun::OnRep_Owner()
{
	Super::OnRep_Owner();
	if (HasActorBegunPlay())
	{
		// An owner that arrives before BeginPlay is left to BeginPlay, which equips too. If both
		// calls come through, IsEquipped stops the second.
		EquipOnOwner();
	}
}

void ATestBuildGun::EquipOnOwner()
{
	AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>(GetOwner());
	if (Character && !IsEquipped() && (HasAuthority() || IsLocalInstigator()))
	{
		SetPendingEntryState(EBuildGunState::BGS_BUILD);
		Equip(Character);
		GotoState(EBuildGunState::BGS_BUILD);
	}
}

AKRHologram* ATestBuildGun::Hold(const TCHAR* Recipe)
{
	const TSubclassOf<UKRBuildGunModeDescriptor> Mode = GetCurrentBuildGunMode();
	// Clearing the recipe first makes even the same recipe count as a change, and dropping the
	// last hit keeps the new hologram from starting at the old aim.
	GetBuildState()->SetActiveRecipe(nullptr);
	mHitResult = FHitResult();
	GetBuildState()->SetActiveRecipe(LoadContentClass(Recipe));

	AKRHologram* const Hologram = GetHologram();
	if (Hologram)
	{
		Hologram->SetScrollRotateValue(0);
		SetCurrentBuildGunMode(Mode);
	}
	return Hologram;
}

void ATestBuildGun::AimAt(const FVector& Target, const FVector& Eye)
{
	// The trace reads these switches, so they are brought up to date for the hologram in hand
	// before it.
	GetBuildState()->UpdateTraceSwitches();
	mHitResult = TraceAim(GetWorld(), Eye, Target, GetTraceSwitches());
	GetBuildState()->TickState(0.f);
}

UPackageMap* ATestBuildGun::GetPackageMap() const { return GetNetConnection()->PackageMap; }
