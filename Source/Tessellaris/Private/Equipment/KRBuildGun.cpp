/*
 * Keeps one object per gun state and hands equipping, ticking, aiming and mode changes to the
 * state that is current. The server creates these objects in BeginPlay and replicates them, while
 * a change of state starts on the player's machine and reaches the server by RPC. In each tick of
 * an equipped gun the trace along the view comes first, since the current state works with its
 * hit. A state that is asked for while the gun is not equipped waits in mPendingEntryState until
 * Equip. The build mode is a second, replicated choice, and each machine passes it to its own
 * current state.
 */
#include "Equipment/KRBuildGun.h"

#include "AbstractInstanceManager.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "Equipment/KRBuildGunPaint.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "GameFramework/Controller.h"
#include "Hologram/HologramHelpers.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Tessellaris.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGun )

AKRBuildGun::AKRBuildGun()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	PrimaryActorTick.bCanEverTick = true;
	// The states are registered with AddReplicatedSubObject, and the engine reads that list only
	// when this flag is set.
	bReplicateUsingRegisteredSubObjectList = true;
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_BuildGun;
	mMenuStateClass = UKRBuildGunState::StaticClass();
	mBuildStateClass = UKRBuildGunStateBuild::StaticClass();
}

void AKRBuildGun::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildGun, mStates );
	DOREPLIFETIME( AKRBuildGun, mCurrentBuildGunMode );
}

void AKRBuildGun::BeginPlay()
{
	Super::BeginPlay();
	// Clients get the states through the replicated mStates, so a lookup on a client can still
	// give null shortly after BeginPlay.
	if( HasAuthority() )
	{
		CreateBuildGunState( EBuildGunState::BGS_MENU, TEXT( "MenuState" ), mMenuStateClass );
		CreateBuildGunState( EBuildGunState::BGS_BUILD, TEXT( "BuildState" ), mBuildStateClass );
		CreateBuildGunState( EBuildGunState::BGS_DISMANTLE, TEXT( "DismantleState" ), mDismantleStateClass );
		CreateBuildGunState( EBuildGunState::BGS_PAINT, TEXT( "PaintState" ), mPaintStateClass );
	}
}

// Calls SwitchState directly, because GotoStateInternal would only note the state as pending for a
// gun that is not equipped. SwitchState returns at once if the state is BGS_NONE already, so the
// hologram is removed separately.
void AKRBuildGun::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// A gun that is destroyed together with its holder is not unequipped, and one that nobody holds may still have a hologram.
	SwitchState( EBuildGunState::BGS_NONE );
	if( UKRBuildGunStateBuild* const BuildState = GetBuildState() )
	{
		BuildState->RemoveHologram();
	}
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->RemovePendingConstructionHologramsOf( *this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildGun::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !IsEquipped() )
	{
		return;
	}

	TraceForBuilding( GetInstigator(), mHitResult );
	TickModeSelectHold( deltaSeconds );
	if( mCurrentState )
	{
		mCurrentState->TickState( deltaSeconds );
	}
	if( IsLocalInstigator() )
	{
		TickBuildGunDelay();
	}
}

void AKRBuildGun::Equip( AKRCharacterPlayer* character )
{
	// This has to come before GotoState, which switches only an equipped gun. Otherwise the
	// pending state would just be stored again, and then be cleared below.
	Super::Equip( character );
	UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::Equip" ), NetModeToString( GetNetMode() ), *GetName() );
	if( !IsLocalInstigator() )
	{
		return;
	}

	if( mPendingEntryState != EBuildGunState::BGS_NONE )
	{
		UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::Equip goto pending entry state" ), NetModeToString( GetNetMode() ), *GetName() );
		GotoState( mPendingEntryState );
		mPendingEntryState = EBuildGunState::BGS_NONE;
	}
	else
	{
		GotoMenuState();
	}

	// The flag is set only once there is a build state. If that has not replicated by the first
	// Equip, the next one tries again.
	if( UKRBuildGunStateBuild* const BuildState = mHasHookedUpUserSettings ? nullptr : GetBuildState() )
	{
		mHasHookedUpUserSettings = true;
		BuildState->HookUpUserSettings();
	}
}

void AKRBuildGun::UnEquip()
{
	UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::UnEquip" ), NetModeToString( GetNetMode() ), *GetName() );
	// The state has to end before Super::UnEquip, because GotoStateInternal does not switch a gun
	// that is no longer equipped.
	if( IsLocalInstigator() )
	{
		GotoState( EBuildGunState::BGS_NONE ); // The server may have put the gun away before it hears of what the player has chosen since.
	}
	else
	{
		GotoStateInternal( EBuildGunState::BGS_NONE );
	}
	SetMenuStateSection( EMenuStateSection::MSS_NONE, false );
	// The bindings go now, so the release of a key that is held would never arrive.
	OnModeSelectReleased();
	Super::UnEquip();
}

void AKRBuildGun::Server_PutAway_Implementation()
{
	if( AKRCharacterPlayer* const Holder = Cast<AKRCharacterPlayer>( GetOwner() ) )
	{
		Holder->ClearOverrideEquipment( this );
	}
}

// --- States ---

void AKRBuildGun::CreateBuildGunState( EBuildGunState state, const TCHAR* stateName, TSubclassOf<UKRBuildGunState> stateClass )
{
	// A state without a class leaves its slot null. The gun can still enter that state, but then
	// has no state object to tick or to bind input for.
	if( stateClass )
	{
		UKRBuildGunState* const State = NewObject<UKRBuildGunState>( this, stateClass, *FString::Printf( TEXT( "%s_%s" ), *GetName(), stateName ) );
		AddReplicatedSubObject( State );
		mStates[ static_cast<uint8>( state ) ] = State;
	}
}

UKRBuildGunState* AKRBuildGun::GetBuildGunStateFor( EBuildGunState state ) const
{
	// The state's value is the index into mStates, so a new enum value needs a larger array. No
	// object is created for BGS_NONE, so looking it up gives null, which is how the gun comes to
	// have no current state.
	static_assert( UE_ARRAY_COUNT( mStates ) == static_cast<uint8>( EBuildGunState::BGS_MAX ) );
	return state < EBuildGunState::BGS_MAX ? mStates[ static_cast<uint8>( state ) ].Get() : nullptr;
}

UKRBuildGunStateBuild* AKRBuildGun::GetBuildState() const { return Cast<UKRBuildGunStateBuild>( GetBuildGunStateFor( EBuildGunState::BGS_BUILD ) ); }

UKRBuildGunStatePaint* AKRBuildGun::GetPaintState() const { return Cast<UKRBuildGunStatePaint>( GetBuildGunStateFor( EBuildGunState::BGS_PAINT ) ); }

void AKRBuildGun::GotoState( EBuildGunState state )
{
	// A client switches at once and does not wait for the server, which makes the same switch when
	// the RPC arrives.
	if( !HasAuthority() )
	{
		Server_GotoState( state );
	}
	GotoStateInternal( state );
}

void AKRBuildGun::Server_GotoState_Implementation( EBuildGunState state ) { GotoStateInternal( state ); }

void AKRBuildGun::GotoStateInternal( EBuildGunState newState )
{
	// The value can come from a client's RPC, and it is used as an index further on.
	if( newState >= EBuildGunState::BGS_MAX )
	{
		return;
	}

	UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::GotoState, state '%s'." ), NetModeToString( GetNetMode() ), *GetName(),
		*StaticEnum<EBuildGunState>()->GetNameStringByValue( static_cast<int64>( newState ) ) );
	// A recipe that was chosen before the gun was held shows its hologram already. If another state comes first, no EndState removes it.
	UKRBuildGunStateBuild* const BuildState = newState != EBuildGunState::BGS_BUILD ? GetBuildState() : nullptr;
	if( BuildState && !BuildState->IsActive() && BuildState->GetDescriptor() )
	{
		BuildState->SetActiveRecipe( nullptr );
	}
	if( IsEquipped() )
	{
		SwitchState( newState );
		return;
	}
	// Only the latest request is kept: asking for the menu and then for building before the gun is
	// equipped enters the build state.
	mPendingEntryState = newState;
	if( newState == EBuildGunState::BGS_NONE )
	{
		SetMenuStateSection( EMenuStateSection::MSS_NONE, false );
	}
}

void AKRBuildGun::SwitchState( EBuildGunState newState )
{
	if( newState == mCurrentStateEnum )
	{
		return;
	}

	UKREnhancedInputComponent* const Input = GetEnhancedInputComponent();
	// The old state ends while it is still current, and while its input is still bound.
	if( UKRBuildGunState* const OldState = mCurrentState )
	{
		OldState->EndState();
		if( Input )
		{
			OldState->ClearInputActions( Input );
		}
	}

	// The new state is current before it begins, so that a mode that it sets in BeginState does not reach the old one.
	mPreviousStateEnum = mCurrentStateEnum;
	mCurrentStateEnum = newState;
	mCurrentState = GetBuildGunStateFor( newState );
	if( UKRBuildGunState* const NewState = mCurrentState )
	{
		NewState->BeginState();
		if( IsMappingContextApplied() )
		{
			NewState->BindInputActions( Input );
		}
	}
	mOnStateChanged.Broadcast( newState );
	mIsPrimaryFireHeld = false;

	// A state without an initial mode returns null, as the build state does without a hologram.
	// The mode then stays as it was, and the new state is not told of it.
	if( const TSubclassOf<UKRBuildGunModeDescriptor> Mode = mCurrentState ? mCurrentState->GetInitialBuildGunMode() : nullptr )
	{
		SetCurrentBuildGunMode( Mode );
	}
}

void AKRBuildGun::SetMenuStateSection( EMenuStateSection section, bool broadcastUpdate )
{
	// Only a change is broadcast. A section that was set silently is therefore not announced by a
	// later call with the same section, even if that call asks for a broadcast.
	if( section != mMenuStateSection )
	{
		mMenuStateSection = section;
		if( broadcastUpdate )
		{
			mOnMenuStateChanged.Broadcast( section );
		}
	}
}

// --- Modes ---

void AKRBuildGun::SetCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode )
{
	// The RPC runs this same method on the server, where HasAuthority() ends the chain.
	if( !HasAuthority() )
	{
		Server_SetCurrentBuildGunMode( mode );
	}
	if( IsLocalInstigator() )
	{
		CloseBuildGunModeSelectUI();
		mIsWaitingForSelectionUI = false;
		mModeSelectHoldTime = -1.f;
	}
	// Assigning a replicated property in C++ does not call its notify on the machine that assigns
	// it, so the notify is called by hand.
	mCurrentBuildGunMode = mode;
	OnRep_CurrentBuildGunMode();
}

void AKRBuildGun::Server_SetCurrentBuildGunMode_Implementation( TSubclassOf<UKRBuildGunModeDescriptor> mode ) { SetCurrentBuildGunMode( mode ); }

void AKRBuildGun::OnRep_CurrentBuildGunMode()
{
	mOnBuildGunModeChanged.Broadcast( mCurrentBuildGunMode );
	if( mCurrentState )
	{
		mCurrentState->OnBuildGunModeChanged( mCurrentBuildGunMode );
	}
}

// A null mode is never the current one, not even while no mode is set.
bool AKRBuildGun::IsCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode ) const { return mode && mode == mCurrentBuildGunMode; }

TArray<TSubclassOf<UKRBuildGunModeDescriptor>> AKRBuildGun::GetSupportedBuildModes() const
{
	TArray<TSubclassOf<UKRBuildGunModeDescriptor>> Modes;
	if( mCurrentState )
	{
		mCurrentState->GetSupportedBuildModes( Modes );
	}
	return Modes;
}

void AKRBuildGun::CycleBuildMode( int32 deltaIndex )
{
	const TArray<TSubclassOf<UKRBuildGunModeDescriptor>> Modes = GetSupportedBuildModes();
	const int32 Num = Modes.Num();
	// Adding Num keeps the index from going negative. With 3 modes, a step of -1 from index 0
	// gives ( 0 - 1 + 3 ) % 3 = 2, and a step of 1 from a mode that is not listed gives ( -1 + 1 +
	// 3 ) % 3 = 0.
	if( Num > 1 )
	{
		// A mode that is not in the list has the index -1.
		SetCurrentBuildGunMode( Modes[ ( Modes.IndexOfByKey( mCurrentBuildGunMode ) + deltaIndex % Num + Num ) % Num ] );
	}
}

// --- The trace ---

float AKRBuildGun::GetBuildGunRange() const
{
	// Zero and negative values mean that there is no override. The build state returns -1 without
	// a hologram, and so gets mBuildDistanceMax.
	const float Override = mCurrentState ? mCurrentState->GetBuildGunRangeOverride() : 0.f;
	return Override > 0.f ? Override : mBuildDistanceMax;
}

void AKRBuildGun::TraceForBuilding( APawn* owningPawn, FHitResult& out_hitResult ) const
{
	out_hitResult = owningPawn ? TraceAlongView( *owningPawn, mTraceSwitches ) : FHitResult();
}

void AKRBuildGun::TraceForBuildingSample( APawn* owningPawn, FHitResult& out_hitResult ) const
{
	// Works on a copy, so that the wire meshes are hit by this one trace and not by those of the
	// following ticks.
	FBuildGunTraceSwitches Switches = mTraceSwitches;
	Switches.WireMeshes = true;
	out_hitResult = owningPawn ? TraceAlongView( *owningPawn, Switches ) : FHitResult();
}

FHitResult AKRBuildGun::TraceAlongView( const APawn& pawn, const FBuildGunTraceSwitches& switches ) const
{
	FVector Start = pawn.GetPawnViewLocation();
	FRotator Rotation = pawn.GetBaseAimRotation();
	// Without a controller, as on other players' machines, the pawn's own eye position and aim
	// have to do.
	if( const AController* const Controller = pawn.GetController() )
	{
		Controller->GetPlayerViewPoint( Start, Rotation );
	}
	return TraceLine( *GetWorld(), Start, Start + Rotation.Vector() * GetBuildGunRange(), switches );
}

FHitResult AKRBuildGun::TraceLine( const UWorld& world, const FVector& start, const FVector& end, const FBuildGunTraceSwitches& switches )
{
	// The switches change how this trace responds to a channel, so the components in the world
	// keep their collision settings.
	FCollisionResponseParams Responses( ECR_Block );
	Responses.CollisionResponse.SetResponse( KRCollisionChannel::Clearance, switches.Clearance ? ECR_Block : ECR_Ignore );
	Responses.CollisionResponse.SetResponse( KRCollisionChannel::BlueprintProxy, switches.BlueprintProxies ? ECR_Block : ECR_Ignore );
	Responses.CollisionResponse.SetResponse( KRCollisionChannel::WireMesh, switches.WireMeshes ? ECR_Block : ECR_Ignore );

	// After a miss the result still holds the start and the end of the trace, but bBlockingHit is
	// false and Location is zero.
	FHitResult Hit( start, end );
	if( world.LineTraceSingleByChannel( Hit, start, end, KRCollisionChannel::BuildGun, FCollisionQueryParams::DefaultQueryParam, Responses ) )
	{
		Hit.HitObjectHandle = FHologramHelpers::GetHitActor( Hit );
	}
	return Hit;
}

bool AKRBuildGun::ResolveLightweightHit( const FHitResult& hit, FLightweightBuildableInstanceRef& out_instance )
{
	// The trace has put the instance's owner in the place of the instance manager, but the component is still the manager's.
	FHitResult ManagerHit = hit;
	// The caller's hit keeps its actor, since only the copy is changed. A hit without a component
	// gets a null handle.
	ManagerHit.HitObjectHandle = hit.GetComponent() ? hit.GetComponent()->GetOwner() : nullptr;

	FInstanceHandle Handle;
	// The handle is read only if the first call has resolved it, so out_instance counts only when
	// this returns true.
	return AAbstractInstanceManager::ResolveHit( ManagerHit, Handle ) && AKRLightweightBuildableSubsystem::ResolveLightweightInstance( Handle, out_instance );
}
