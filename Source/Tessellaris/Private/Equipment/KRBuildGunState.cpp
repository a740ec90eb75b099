/*
 * Supplies the behaviour that the modes of the build gun share: access to the gun and its holder,
 * refunds, the life cycle, input mapping, sampling and the delay before a shot. A state lives
 * inside its gun as a subobject, so questions about player, network role and aim are passed on to
 * the gun. BeginState() and EndState() bracket the time in which a state is active, and EndState()
 * also takes back settings that would outlast it on the gun. A sample starts at
 * BuildSamplePressed() and ends either in a blueprint, which moves the gun to its build state, or
 * in a recipe, which is given to the state and then broadcast.
 */
#include "Equipment/KRBuildGunState.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Factory/KRLightweightBuildableInstanceRef.h"
#include "Input/KREnhancedInputComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Replication/KRSubObjectCalls.h"
#include "Tessellaris.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGunState )

UWorld* UKRBuildGunState::GetWorld() const
{
	// The class default object has no gun around it, so this uses a plain cast and falls back to
	// GWorld, where GetBuildGun() would stop at its check.
	if( const AKRBuildGun* const BuildGun = Cast<AKRBuildGun>( GetOuter() ) )
	{
		return BuildGun->GetWorld();
	}
	return GWorld;
}

int32 UKRBuildGunState::GetFunctionCallspace( UFunction* function, FFrame* stack )
{
	// For an object without a gun, such as the class default object, this passes on null instead
	// of failing the check in GetBuildGun().
	return KRSubObjectCalls::GetCallspace( Cast<AKRBuildGun>( GetOuter() ), function, stack );
}

bool UKRBuildGunState::CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack )
{
	// A state has no network connection of its own and sends its calls through the gun. A default
	// object has no gun to send through, so it must not get this far.
	check( !HasAnyFlags( RF_ClassDefaultObject ) );
	return KRSubObjectCalls::Send( GetBuildGun(), this, function, parameters, outParms, stack );
}

// --- The gun and its holder ---

AKRBuildGun* UKRBuildGunState::GetBuildGun() const
{
	AKRBuildGun* const BuildGun = Cast<AKRBuildGun>( GetOuter() );
	// The accessors below use the result without a test, so a state that was created with any
	// other outer has to be caught here.
	checkf( BuildGun, TEXT( "Make sure GetBuildGun() always return the build gun." ) );
	return BuildGun;
}

AKRCharacterPlayer* UKRBuildGunState::GetPlayerCharacter() const { return GetBuildGun()->GetInstigatorCharacter(); }

bool UKRBuildGunState::HasLivingPlayer() const
{
	const AKRCharacterPlayer* const Character = GetPlayerCharacter();
	// IsValid() also turns away a character that is already being destroyed, which a test for null
	// would let through.
	return IsValid( Character ) && Character->IsAliveAndWell();
}

AKRPlayerController* UKRBuildGunState::GetPlayerController() const { return Cast<AKRPlayerController>( GetBuildGun()->GetInstigatorController() ); }

AKRPlayerState* UKRBuildGunState::GetPlayerState() const
{
	const AKRCharacterPlayer* const Character = GetPlayerCharacter();
	return Character ? Character->GetPlayerState<AKRPlayerState>() : nullptr;
}

// Null while the gun has no character, because the gun takes the inventory from there.
UKRInventoryComponent* UKRBuildGunState::GetPlayerInventory() const { return GetBuildGun()->GetInventory(); }

bool UKRBuildGunState::IsBuildingFree() const
{
	const UKRInventoryComponent* const Inventory = GetPlayerInventory();
	// Without an inventory the answer is no, so a missing holder never makes a building free.
	return Inventory && Inventory->GetNoBuildCost();
}

bool UKRBuildGunState::HasAuthority() const { return GetBuildGun()->HasAuthority(); }

bool UKRBuildGunState::IsLocallyControlled() const { return GetBuildGun()->IsLocalInstigator(); }

const TCHAR* UKRBuildGunState::GetNetModeName() const { return NetModeToString( GetBuildGun()->GetNetMode() ); }

// --- Refunds ---

void UKRBuildGunState::GiveRefund( AActor& actor, const TArray<FInventoryStack>& refund ) const
{
	UKRInventoryComponent* const Inventory = GetPlayerInventory();
	// The refund is not split. When this test fails, all of it goes to the ground, even if the
	// inventory could have taken a part.
	if( Inventory->HasEnoughSpaceForStacks( refund ) )
	{
		Inventory->AddStacks( refund );
	}
	else
	{
		DropRefund( actor, refund );
	}
}

void UKRBuildGunState::DropRefund( AActor& actor, const TArray<FInventoryStack>& refund ) const
{
	// By the time a request arrives the player may be looking at the sky, and a trace that hits nothing has no location.
	const FHitResult& Hit = GetBuildGun()->GetHitResult();
	const FVector Location = Hit.bBlockingHit ? FVector( Hit.Location ) : actor.GetActorLocation();
	// The first helper is kept for classes with the dismantle interface. Other actors go to the
	// variant that is given its world as an argument.
	if( KRBuildGunTargets::HasDismantleInterface( actor ) )
	{
		FDismantleHelpers::DropRefundOnGround( &actor, Location, refund );
	}
	else
	{
		FDismantleHelpers::DropRefundOnGroundNoActor( GetWorld(), Location, &actor, refund );
	}
}

// --- Life cycle ---

void UKRBuildGunState::BeginState_Implementation()
{
	UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::BeginState" ), GetNetModeName(), *GetName() );
	mIsActive = true;
}

void UKRBuildGunState::EndState_Implementation()
{
	UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::EndState" ), GetNetModeName(), *GetName() );
	// An EndState() without a matching BeginState() is logged but not refused, and the resets
	// below still run.
	if( !mIsActive )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "(%s) EndState called on an inactive state." ), GetNetModeName() );
	}
	mIsActive = false;
	ResetBuildGunDelay();

	AKRBuildGun* const BuildGun = GetBuildGun();
	// These three flags belong to the gun and not to this state. Left on, they would change what
	// the next state's traces can hit.
	BuildGun->SetAllowRayClearanceHit( false );
	BuildGun->SetAllowRayBlueprintProxyHit( false );
	BuildGun->SetAllowRayWireMeshHit( false );
}

void UKRBuildGunState::TickState_Implementation( float deltaTime ) {}

// --- Input ---

void UKRBuildGunState::PrimaryFire_Implementation() { UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::PrimaryFire" ), GetNetModeName(), *GetName() ); }

void UKRBuildGunState::PrimaryFireRelease_Implementation() { UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::PrimaryFireRelease" ), GetNetModeName(), *GetName() ); }

void UKRBuildGunState::SecondaryFire_Implementation() { UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::SecondaryFire" ), GetNetModeName(), *GetName() ); }

void UKRBuildGunState::Scroll_Implementation( int32 delta ) { UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::Scroll (%i)" ), GetNetModeName(), *GetName(), delta ); }

// Adds just the mapping context and binds no action. A state with keys of its own has to override
// this and still call it, or those keys stay unmapped.
void UKRBuildGunState::BindInputActions( UKREnhancedInputComponent* inputComponent ) { SetMappingContextBound( true ); }

void UKRBuildGunState::ClearInputActions( UKREnhancedInputComponent* inputComponent )
{
	// The context is removed even without an input component, since it hangs on the controller.
	SetMappingContextBound( false );
	if( inputComponent )
	{
		// Removes the bindings made for this object, so an overriding state need not undo its own
		// one by one.
		inputComponent->ClearBindingsForObject( this );
	}
}

void UKRBuildGunState::SetMappingContextBound( bool bind )
{
	if( bind )
	{
		// The controller is remembered here because the gun may have lost its holder by the time
		// the context is removed. Unbinding then reaches the controller that was given the
		// context, or does nothing if that controller no longer exists.
		mMappingContextController = GetPlayerController();
	}
	if( mMappingContext && mMappingContextController.IsValid() )
	{
		// One above the gun's own context, so that the state's mapping wins where both use the
		// same key. With a gun priority of 3 the state gets 4.
		mMappingContextController->SetMappingContextBound( mMappingContext, bind, bind ? GetBuildGun()->GetMappingContextPriority() + 1 : 0 );
	}
}

// --- Range and modes ---

float UKRBuildGunState::GetBuildGunRangeOverride_Implementation() const { return -1.f; }

TSubclassOf<UKRBuildGunModeDescriptor> UKRBuildGunState::GetInitialBuildGunMode_Implementation() const { return nullptr; }

void UKRBuildGunState::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const {}

void UKRBuildGunState::OnBuildGunModeChanged_Implementation( TSubclassOf<UKRBuildGunModeDescriptor> newMode ) {}

bool UKRBuildGunState::IsCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode ) const { return GetBuildGun()->IsCurrentBuildGunMode( mode ); }

// --- Sampling ---

void UKRBuildGunState::BuildSamplePressed_Implementation()
{
	AActor* const Target = GetBuildGun()->GetHitResult().GetActor();
	// The order decides what a sample yields. A state that samples customizations gets nothing
	// from this version, and where blueprints can be sampled, a building that belongs to one
	// yields the whole blueprint before its own recipe is considered.
	if( CanSampleCustomizations() || !IsValid( Target ) || ( CanSampleBlueprints() && SampleBlueprint( *Target ) ) )
	{
		return;
	}
	if( const TSubclassOf<UKRRecipe> Recipe = CanSampleBuildings() ? FindRecipeToSample( *Target ) : nullptr )
	{
		OnRecipeSampled( Recipe );
		GetBuildGun()->mOnRecipeSampled.Broadcast( Recipe );
	}
}

// Returns whether the target belongs to a blueprint, not whether the blueprint could be chosen. If
// the descriptor, the subsystem or the recipe is missing, nothing is selected, but the true result
// still keeps the caller from sampling the single building.
bool UKRBuildGunState::SampleBlueprint( AActor& target )
{
	const AKRBuildable* const Building = Cast<AKRBuildable>( &target );
	AKRBlueprintProxy* const Proxy = Building ? Building->GetBlueprintProxy() : Cast<AKRBlueprintProxy>( &target );
	if( !Proxy )
	{
		return false;
	}

	UKRBlueprintDescriptor* const Descriptor = Proxy->GetBlueprintDescriptor();
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	const TSubclassOf<UKRRecipe> Recipe = UKRBlueprintSettings::Get()->mBlueprintRecipeClass.LoadSynchronous();
	if( Descriptor && Blueprints && Recipe )
	{
		// Both places must know the blueprint before GotoBuildState() runs. Without authority it
		// reads the subsystem's descriptor; with authority it starts from the one in the build
		// state, which SetDesiredBlueprint() fills in.
		Blueprints->SetActiveBlueprintHologramDescriptor( Descriptor );
		GetBuildGun()->SetDesiredBlueprint( Descriptor->GetItemNameFromInstanceAsString() );
		GetBuildGun()->GotoBuildState( Recipe );
	}
	return true;
}

TSubclassOf<UKRRecipe> UKRBuildGunState::FindRecipeToSample( AActor& target ) const
{
	if( const AKRBuildable* const Building = Cast<AKRBuildable>( &target ) )
	{
		// A building that is part of another one stands for its parent, so the player gets the
		// recipe of the whole.
		const AKRBuildable* const Parent = Cast<AKRBuildable>( Building->GetParentBuildableActor() );
		return ( Parent ? Parent : Building )->GetBuiltWithRecipe();
	}
	if( AKRVehicle* const Vehicle = Cast<AKRVehicle>( &target ) )
	{
		return IsValidVehicleSample( Vehicle ) ? Vehicle->GetBuiltWithRecipe() : nullptr;
	}
	// Lightweights are found through the gun's hit and not through the target, so the target must
	// come from that same hit.
	FLightweightBuildableInstanceRef Instance;
	return AKRBuildGun::ResolveLightweightHit( GetBuildGun()->GetHitResult(), Instance ) ? Instance.BuiltWithRecipe : nullptr;
}

void UKRBuildGunState::BuildSampleRelease_Implementation() {}

void UKRBuildGunState::OnRecipeSampled_Implementation( TSubclassOf<UKRRecipe> recipe ) {}

void UKRBuildGunState::OnCustomizationsSampled_Implementation( const TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>& newCustomizations ) {}

bool UKRBuildGunState::IsValidBuildingSample( AKRBuildable* buildable ) const { return IsValid( buildable ) && buildable->CanBeSampled(); }

bool UKRBuildGunState::IsValidVehicleSample( AKRVehicle* vehicle ) const { return IsValid( vehicle ) && vehicle->CanBeSampled(); }

// --- The delay ---

void UKRBuildGunState::BeginBuildGunDelay()
{
	const UWorld* const World = GetWorld();
	// A start time of 0 means that no delay is running. Real time is used, which slow motion and
	// pausing do not affect.
	mDelayStartTime = HasBuildGunDelay() && World ? static_cast<float>( World->GetRealTimeSeconds() ) : 0.f;
}

float UKRBuildGunState::GetBuildGunDelayPercentage() const
{
	const UWorld* const World = GetWorld();
	if( mDelayStartTime <= 0.f || !HasBuildGunDelay() || !World )
	{
		return 0.f;
	}
	// With an mActionDelay of 0.5 and a start at 10.0, the time 10.2 gives 0.4. From 10.5 on the
	// clamp holds the result at 1.
	return FMath::Clamp( ( static_cast<float>( World->GetRealTimeSeconds() ) - mDelayStartTime ) / mActionDelay, 0.f, 1.f );
}
