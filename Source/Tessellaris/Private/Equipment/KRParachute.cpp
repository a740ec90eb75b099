/*
 * Opens and folds a parachute by switching the wearer between falling and a custom movement mode.
 * The owning client acts at once and then asks the server, which repeats the checks and has the
 * client fold again if it refuses. The flag mIsDeployed and the movement mode change together, and
 * Tick folds the parachute when the mode has ended by other means, such as landing.
 */
#include "Equipment/KRParachute.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRParachuteSettings.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRParachute )

void AKRParachute::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRParachute, mIsDeployed );
}

UKRCharacterMovementComponent* AKRParachute::GetWearerMovement() const { return IsEquipped() ? mPlayerCharacter->GetKRMovementComponent() : nullptr; }

const UKRParachuteSettings* AKRParachute::GetSettingsInUse() const
{
	// Without settings of its own the item needs a wearer, so callers check GetWearerMovement
	// first, as Input_Deploy does.
	return IsValid( mParachuteSettings ) ? mParachuteSettings.Get() : GetWearerMovement()->mParachuteSettings.Get();
}

void AKRParachute::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	const UKRCharacterMovementComponent* const Movement = GetWearerMovement();
	// The server may correct a client's movement mode once more before it has heard of the parachute.
	const bool DecidesHere = HasAuthority() || ( IsLocalInstigator() && HasSettled() );
	if( mIsDeployed && DecidesHere && Movement && !Movement->IsParachuting() && !mPlayerCharacter->IsRagdolled() )
	{
		StopDeploy();
	}
}

void AKRParachute::UnEquip()
{
	// Must come before the base class: GetWearerMovement returns null once the item is not
	// equipped, and the wearer would stay in parachute mode.
	StopDeployLocal();
	Super::UnEquip();
}

// ---------------------------------------------------------------------------------------------------------------------
// Input

void AKRParachute::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		Component->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_Jump, ETriggerEvent::Triggered, this, &AKRParachute::Input_Deploy );
		Component->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_Crouch, ETriggerEvent::Triggered, this, &AKRParachute::Input_UnDeploy );
	}
}

bool AKRParachute::HasSettled() const
{
	constexpr double MinPause = 1.0;
	// The time is kept per machine and set by Deploy and StopDeploy, even if the attempt fails.
	// After a toggle at 12.0, 12.8 is too early and 13.1 is fine.
	return GetWorld()->GetTimeSeconds() - mLastDeployToggleTime > MinPause;
}

void AKRParachute::Input_Deploy( const FInputActionValue& actionValue )
{
	const UKRCharacterMovementComponent* const Movement = GetWearerMovement();
	if( !actionValue.IsNonZero() || !Movement || mIsDeployed || !Movement->IsFalling() || !HasSettled() )
	{
		return;
	}
	const UKRParachuteSettings* const Settings = GetSettingsInUse();
	// Falling speeds are negative: with a limit of -500, a fall at -300 is too slow and one at
	// -600 opens the parachute.
	if( IsValid( Settings ) && Movement->Velocity.Z <= Settings->mMinimumVelocityForDeploy )
	{
		Deploy();
	}
}

void AKRParachute::Input_UnDeploy( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() && mIsDeployed && HasSettled() )
	{
		StopDeploy();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Opening and folding

void AKRParachute::Deploy()
{
	mLastDeployToggleTime = float( GetWorld()->GetTimeSeconds() );
	// The server skips the local attempt, since Server_Deploy makes it there; a first success
	// would make the second one fail on mIsDeployed.
	if( HasAuthority() || AttemptDeployLocal() )
	{
		Server_Deploy();
	}
}

void AKRParachute::Server_Deploy_Implementation()
{
	if( !AttemptDeployLocal() && !IsLocalInstigator() )
	{
		Client_NotifyDeployFailed();
	}
}

bool AKRParachute::AttemptDeployLocal()
{
	UKRCharacterMovementComponent* const Movement = GetWearerMovement();
	if( !Movement || mIsDeployed || !Movement->IsFalling() )
	{
		return false;
	}
	Authority_SetDeployed( true );
	Movement->SetMovementMode( MOVE_Custom, uint8( ECustomMovementMode::CMM_Parachute ) );
	return true;
}

void AKRParachute::Client_NotifyDeployFailed_Implementation() { StopDeployLocal(); }

void AKRParachute::StopDeploy()
{
	mLastDeployToggleTime = float( GetWorld()->GetTimeSeconds() );
	if( !HasAuthority() )
	{
		StopDeployLocal();
	}
	Server_StopDeploy();
}

void AKRParachute::Server_StopDeploy_Implementation() { StopDeployLocal(); }

void AKRParachute::StopDeployLocal()
{
	if( !mIsDeployed )
	{
		return;
	}
	Authority_SetDeployed( false );
	UKRCharacterMovementComponent* const Movement = GetWearerMovement();
	// After a landing the mode has already changed, and the wearer must not be sent back to
	// falling.
	if( Movement && Movement->IsParachuting() )
	{
		Movement->SetMovementMode( MOVE_Falling );
	}
}

void AKRParachute::Authority_SetDeployed( bool isDeployed )
{
	mIsDeployed = isDeployed;
	// Replication does not call this on the machine that sets the value itself, so it is called by
	// hand.
	OnRep_IsDeployed();
	ForceNetUpdate();
}

void AKRParachute::OnRep_IsDeployed() { mIsDeployed ? OnDeployed() : OnDeployStop(); }
