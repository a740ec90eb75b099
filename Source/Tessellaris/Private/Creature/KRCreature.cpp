/*
 * Runs a creature from its start to its death: switching it on and off, stun, speed, navigation,
 * and the picture that can replace an arachnid. The server decides whether a creature is enabled
 * or stunned; the replicated flags then reach clients, where the OnRep functions apply or announce
 * the change. BeginPlay enables the creature and registers it with the subsystem on the server.
 * Died unregisters it, drops its item and reports to its spawner.
 */
#include "Creature/KRCreature.h"

#include "AI/KRNavMeshBase.h"
#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Character/KRHealthComponent.h"
#include "Components/BillboardComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/MaterialBillboardComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureMovementComponent.h"
#include "Creature/KRCreatureSpawner.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Engine/World.h"
#include "Inventory/KRItemPickup.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "NavigationSystem.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystemComponent.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Save/KRObjectReference.h"
#include "Settings/KRGameUserSettings.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreature )

/** The side of the picture that stands for an arachnid. */
static constexpr float ArachnophobiaPictureSize = 150.f;

AKRCreature::AKRCreature( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.SetDefaultSubobjectClass<UKRCreatureMovementComponent>( ACharacter::CharacterMovementComponentName ) )
{
	AutoPossessAI = EAutoPossessAI::PlacedInWorldOrSpawned;
	AIControllerClass = AKRCreatureController::StaticClass();
	// The body does not copy the controller's yaw. Tick sets how fast the movement component may
	// turn it.
	bUseControllerRotationYaw = false;
	GetCharacterMovement()->GetNavAgentPropertiesRef().SetPreferredNavData( AKRDefaultNavMesh::StaticClass() );

	mEyeLocationComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "EyeLocationComponent" ) );
	mEyeLocationComponent->SetupAttachment( GetCapsuleComponent() );
}

void AKRCreature::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCreature, mCurrentBehaviorState );
	DOREPLIFETIME( AKRCreature, mIsEnabled );
	DOREPLIFETIME( AKRCreature, mIsStunned );
}

// A dead creature is left out of the save whatever the base class says.
bool AKRCreature::ShouldSave_Implementation() const { return IsAliveAndWell() && Super::ShouldSave_Implementation(); }

void AKRCreature::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( mCreatureController && mCreatureController->GetBlackboardComponent() )
	{
		// The blackboard holds copies of the creature's values, so they are written again once the
		// saved ones are in place.
		mCreatureController->WriteCreatureToBlackboard( *mCreatureController->GetBlackboardComponent() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void AKRCreature::PreInitializeComponents()
{
	Super::PreInitializeComponents();
	// Done here and not in the constructor, where values set in a Blueprint class are not yet
	// applied. BeginPlay needs the components to exist.
	if( mIsArachnid )
	{
		CreateArachnophobiaComponents();
	}
}

void AKRCreature::BeginPlay()
{
	Super::BeginPlay();

	GetMesh3P()->SetCollisionProfileName( TEXT( "CharacterMesh" ) );
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		// Bound for every creature; the handler itself passes over those that are not arachnids.
		Settings->OnArachnophobiaModeChangedDelegate.AddUniqueDynamic( this, &AKRCreature::OnArachnophobiaModeChanged );
		if( mIsArachnid )
		{
			ConfigureArachnophobiaMode( Settings->GetBoolOptionValue( KRUserSettingName::ArachnophobiaMode ) );
		}
	}
	// Starts with the first defined entry in list order, not the slowest. If there is none, the
	// movement component keeps its own speed.
	if( const FMoveSpeedPair* const FirstSpeed = mMoveSpeedData.FindByPredicate(
			[]( const FMoveSpeedPair& pair ) { return pair.MoveSpeedType != EMoveSpeed::MS_Undefined; } ) )
	{
		GetCharacterMovement()->MaxWalkSpeed = FirstSpeed->Speed;
	}

	if( HasAuthority() )
	{
		// Clients do not run this branch; they follow through OnRep_IsEnabled.
		SetEnabled( EEnabled::E_Enabled );
		if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
		{
			Subsystem->RegisterCreature( this );
		}
	}
}

void AKRCreature::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	// While the rate is held, Tick leaves the yaw rate alone. Otherwise it would overwrite another
	// value on the next frame.
	if( !mIsRotationRateHeld )
	{
		GetCharacterMovement()->RotationRate.Yaw = mCurrentBehaviorState == ECreatureState::CS_Fight ? mCombatRotationRate : mDefaultRotationRate;
	}
}

void AKRCreature::SetIsPersistent( bool persistent )
{
	if( mIsPersistent != persistent )
	{
		mIsPersistent = persistent;
		mOnCreaturePersistenceChanged.Broadcast( this, persistent );
	}
}

void AKRCreature::SetSpawner( AKRCreatureSpawner* spawner )
{
	mOwningSpawner = spawner;
	// The path is kept beside the pointer so that a death can still be recorded when the spawner
	// itself is not there to be told.
	FObjectReferenceDisc::GetRelativePath( spawner, mOwningSpawnerPath );
}

bool AKRCreature::IsReadyToDespawn() const { return !IsValid( mCreatureController ) || mCreatureController->IsReadyToDespawn(); }

// ---------------------------------------------------------------------------------------------------------------------
// Death

void AKRCreature::Died( AActor* thisActor )
{
	// The animation is removed before the ragdoll starts, so that it no longer drives the bones.
	GetMesh3P()->SetAnimInstanceClass( nullptr );
	RagdollCharacter( true );
	if( mDeathSound )
	{
		UAkGameplayStatics::PostEvent( mDeathSound, this );
	}

	// An actor torn off from replication gains authority on clients too, so the net mode is tested
	// as well.
	if( HasAuthority() && GetNetMode() != NM_Client )
	{
		if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
		{
			Subsystem->UnregisterCreature( this );
		}
		SpawnDeathItem();
		if( IsValid( mCreatureController ) )
		{
			mCreatureController->CreatureDied();
		}
		GetWorldTimerManager().ClearTimer( mStunTimerHandle );
		// Cleared directly and not through EndStun, so the server does not broadcast an end of
		// stun for a dead creature.
		mIsStunned = false;
		// Comes after the controller has been told, and clears the link to the spawner.
		TellSpawnerOfDeath();
	}

	if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
	{
		Statistics->Stat_CreatureKilled( GetClass(), 1 );
	}
	Super::Died( thisActor );
}

void AKRCreature::TellSpawnerOfDeath()
{
	AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	// A spawner that has begun play hears of the death at once. Otherwise the subsystem remembers
	// it under the spawner's path, if there is one.
	if( IsValid( mOwningSpawner ) && mOwningSpawner->HasActorBegunPlay() )
	{
		mOwningSpawner->CreatureDied( this );
	}
	else if( Subsystem && !mOwningSpawnerPath.IsEmpty() )
	{
		Subsystem->RememberDeath( mOwningSpawnerPath );
	}
	// Must come last, because SetSpawner also rewrites the path used above.
	SetSpawner( nullptr );
}

void AKRCreature::DoRagdoll_Internal()
{
	Super::DoRagdoll_Internal();
	// Only a living creature makes the hurt sound; Died plays its own when the creature dies.
	if( mIsRagdolled && IsAliveAndWell() && mTakeDamageSound )
	{
		UAkGameplayStatics::PostEvent( mTakeDamageSound, this );
	}
}

void AKRCreature::SpawnDeathItem_Implementation()
{
	if( !mItemToDrop )
	{
		return;
	}
	FActorSpawnParameters Parameters;
	Parameters.Instigator = this;
	// The item appears at the feet, inside the creature's own body, so a collision must not stop
	// it from spawning.
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	const FVector Feet = GetCharacterMovement()->GetActorFeetLocation();
	if( AKRItemPickup* const Item = GetWorld()->SpawnActor<AKRItemPickup>( mItemToDrop, Feet, FRotator::ZeroRotator, Parameters ) )
	{
		// Keeps the falling body and the capsule from being blocked by the item that starts inside
		// them.
		GetMesh3P()->IgnoreActorWhenMoving( Item, true );
		GetCapsuleComponent()->IgnoreActorWhenMoving( Item, true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Being switched on and off

void AKRCreature::SetEnabled( EEnabled state )
{
	// A repeated state does nothing, and a dead creature can no longer be switched either way.
	if( mIsEnabled != state && IsAliveAndWell() )
	{
		mIsEnabled = state;
		ApplyEnabled( GetIsEnabled() );
	}
}

void AKRCreature::OnRep_IsEnabled()
{
	// E_Unknown is neither on nor off, so nothing is applied for it.
	if( mIsEnabled != EEnabled::E_Unknown )
	{
		ApplyEnabled( GetIsEnabled() );
	}
}

void AKRCreature::ApplyEnabled( bool isEnabled )
{
	SetActorTickEnabled( isEnabled );
	GetCharacterMovement()->SetComponentTickEnabled( isEnabled );
	GetMesh3P()->SetComponentTickEnabled( isEnabled );
	SetActorHiddenInGame( !isEnabled );
	SetNavigationInvokerEnabled( isEnabled );
	if( IsValid( mCreatureController ) )
	{
		// Enabling a stunned creature leaves its controller off, so the switch cannot cut a stun
		// short.
		mCreatureController->SetEnabled( isEnabled && !mIsStunned );
	}
}

void AKRCreature::SetNavigationInvokerEnabled( bool isEnabled )
{
	UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() );
	if( !IsValid( Navigation ) )
	{
		return;
	}
	if( !isEnabled )
	{
		Navigation->UnregisterInvoker( *this );
		return;
	}

	// Looked up until it is found, then reused. A failed lookup leaves INDEX_NONE and is tried
	// again the next time the creature is enabled.
	if( mCachedNavAgentIndex == INDEX_NONE )
	{
		if( const ANavigationData* const NavData = Navigation->GetNavDataForAgentName( mNavAgentName ) )
		{
			mCachedNavAgentIndex = Navigation->GetSupportedAgentIndex( NavData );
		}
	}
	// A default selector includes every agent, which serves as the fallback. With a known index it
	// is emptied first, so that navmesh is generated for this creature's agent alone.
	FNavAgentSelector Agents;
	if( mCachedNavAgentIndex != INDEX_NONE )
	{
		Agents = FNavAgentSelector( 0 );
		Agents.Set( mCachedNavAgentIndex );
	}
	Navigation->RegisterInvoker( *this, mNavigationGenerationRadius, mNavigationRemovalRadius, Agents, ENavigationInvokerPriority::High );
}

// ---------------------------------------------------------------------------------------------------------------------
// Stun

void AKRCreature::BeginStun( float stunDuration )
{
	if( !HasAuthority() || !CanBeStunned() )
	{
		return;
	}
	FTimerManager& Timers = GetWorldTimerManager();
	if( Timers.IsTimerActive( mStunTimerHandle ) )
	{
		// Stuns do not add up; the later end wins. With 2 seconds left, a stun of 5 restarts the
		// timer at 5, and a stun of 1 changes nothing.
		if( stunDuration > Timers.GetTimerRemaining( mStunTimerHandle ) )
		{
			Timers.SetTimer( mStunTimerHandle, this, &AKRCreature::EndStun, stunDuration );
		}
	}
	else if( !mIsStunned && stunDuration > 0.f )
	{
		Timers.SetTimer( mStunTimerHandle, this, &AKRCreature::EndStun, stunDuration );
		mIsStunned = true;
		mOnCreatureStunnedChanged.Broadcast( true );
	}
}

void AKRCreature::EndStun()
{
	if( !HasAuthority() )
	{
		return;
	}
	// Needed when EndStun is called early, or the timer would still fire and could end a later
	// stun.
	GetWorldTimerManager().ClearTimer( mStunTimerHandle );
	if( mIsStunned )
	{
		mIsStunned = false;
		mOnCreatureStunnedChanged.Broadcast( false );
	}
}

// BeginStun and EndStun broadcast on the server only, so clients hear of the change here.
void AKRCreature::OnRep_IsStunned() { mOnCreatureStunnedChanged.Broadcast( mIsStunned ); }

// ---------------------------------------------------------------------------------------------------------------------
// Movement and navigation

UKRCreatureMovementComponent* AKRCreature::GetCreatureCharacterMovement() const { return Cast<UKRCreatureMovementComponent>( GetCharacterMovement() ); }

// Picks the highest speed type that does not exceed the requested one. With entries ranked 1, 2
// and 4, a request for 3 gives 2. If even the first entry is above the request, it is taken all
// the same. The list must be in rising order of type, since the search ends at the first chosen
// entry that reaches the request.
void AKRCreature::SetMoveSpeed( EMoveSpeed newMoveSpeedType )
{
	const FMoveSpeedPair* Chosen = nullptr;
	for( const FMoveSpeedPair& Pair : mMoveSpeedData )
	{
		if( !Chosen || ( Pair.MoveSpeedType >= Chosen->MoveSpeedType && Pair.MoveSpeedType <= newMoveSpeedType ) )
		{
			Chosen = &Pair;
		}
		if( Chosen->MoveSpeedType >= newMoveSpeedType )
		{
			break;
		}
	}
	// An undefined entry, or an empty list, leaves the current speed as it was.
	if( Chosen && Chosen->MoveSpeedType != EMoveSpeed::MS_Undefined )
	{
		GetCharacterMovement()->MaxWalkSpeed = Chosen->Speed;
	}
}

// With Min 2, Max 6 and a random value of 0.25, the wait is 3.
float AKRCreature::GetRandomRoamingWaitTime() const { return mRoamingWaitTime.Min + FMath::FRand() * ( mRoamingWaitTime.Max - mRoamingWaitTime.Min ); }

ANavigationData* AKRCreature::GetCreatureNavData() const
{
	const UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() );
	return IsValid( Navigation ) ? GetValid( Navigation->GetNavDataForAgentName( mNavAgentName ) ) : nullptr;
}

bool AKRCreature::GetAdjustedNavAgentProps( FNavAgentProperties& out_navAgentProperties, UWorld* world ) const
{
	if( !IsValid( GetCharacterMovement() ) )
	{
		return false;
	}
	// Serves as the fallback: if no agent has the creature's name, the caller gets false but still
	// these properties. Without a movement component the output is left untouched.
	out_navAgentProperties = GetCharacterMovement()->GetNavAgentPropertiesRef();

	const UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( IsValid( world ) ? world : GetWorld() );
	const FNavDataConfig* const Agent = IsValid( Navigation )
		? Navigation->GetSupportedAgents().FindByPredicate( [ this ]( const FNavDataConfig& agent ) { return agent.Name == mNavAgentName; } )
		: nullptr;
	if( Agent )
	{
		out_navAgentProperties = *Agent;
	}
	return Agent != nullptr;
}

FVector AKRCreature::GetPawnViewLocation() const
{
	if( mEyeLocationComponent )
	{
		return mEyeLocationComponent->GetComponentLocation();
	}
	return GetRootComponent() ? GetRootComponent()->GetComponentLocation() : GetActorLocation();
}

void AKRCreature::GetActorEyesViewPoint( FVector& out_location, FRotator& out_rotation ) const
{
	out_location = GetPawnViewLocation();
	// The view turns with the body and not with the controller's rotation.
	out_rotation = GetRootComponent() ? GetRootComponent()->GetComponentRotation() : GetActorRotation();
}

// ---------------------------------------------------------------------------------------------------------------------
// Arachnophobia mode

void AKRCreature::CreateArachnophobiaComponents()
{
	mArachnophobia_Sprite = NewObject<UBillboardComponent>( this, TEXT( "ArachnophobiaSprite" ) );
	mArachnophobia_Sprite->SetupAttachment( GetCapsuleComponent() );
	mArachnophobia_Material = NewObject<UMaterialBillboardComponent>( this, TEXT( "ArachnophobiaMaterial" ) );
	mArachnophobia_Material->SetupAttachment( GetCapsuleComponent() );
	mArachnophobia_Particle = NewObject<UParticleSystemComponent>( this, TEXT( "ArachnophobiaParticle" ) );
	// Hangs below the picture, so that visibility set on the picture with propagation reaches the
	// particles too.
	mArachnophobia_Particle->SetupAttachment( mArachnophobia_Material );
	for( UActorComponent* const Component : std::initializer_list<UActorComponent*>{ mArachnophobia_Sprite, mArachnophobia_Material, mArachnophobia_Particle } )
	{
		// Components made with NewObject are not registered on their own. Registration follows
		// SetupAttachment, which is meant for unregistered components.
		Component->RegisterComponent();
	}
}

void AKRCreature::OnArachnophobiaModeChanged( bool isArachnophobiaMode )
{
	if( mIsArachnid )
	{
		ConfigureArachnophobiaMode( isArachnophobiaMode );
	}
}

void AKRCreature::ConfigureArachnophobiaMode_Implementation( bool isArachnophobiaMode )
{
	// The three components are created together, so the sprite stands for them all.
	if( !IsValid( mArachnophobia_Sprite ) )
	{
		UE_LOG( LogTemp, Log, TEXT( "ConfigureArachnophobiaMode_Implementation but components are null %s %d" ), *GetFullName(), mIsArachnid );
		return;
	}

	const bool ShowPicture = mIsArachnid && isArachnophobiaMode;
	mArachnophobia_Material->SetVisibility( ShowPicture, true );
	mArachnophobia_Particle->SetActive( ShowPicture, true );
	mArachnophobia_Particle->SetVisibility( ShowPicture );
	// Hides only the drawing of the mesh; its collision stays as it is.
	GetMesh3P()->SetVisibility( !ShowPicture );
	if( ShowPicture && !mArachnophobiaModeMaterials.IsEmpty() )
	{
		// RandRange includes both ends, hence the minus one. The check for an empty list above
		// keeps the range valid.
		UMaterialInstance* const Picture = mArachnophobiaModeMaterials[ FMath::RandRange( 0, mArachnophobiaModeMaterials.Num() - 1 ) ];
		mArachnophobia_Material->AddElement( Picture, nullptr, false, ArachnophobiaPictureSize, ArachnophobiaPictureSize, nullptr );
	}
}

// Builds a new array of plain pointers, so changes the caller makes to it do not reach the
// creature's list.
TArray<UMaterialInstance*> AKRCreature::GetArachnophobiaModeMaterials() const { return TArray<UMaterialInstance*>( mArachnophobiaModeMaterials ); }

void AKRCreature::Multicast_ConsumeItem_Implementation( TSubclassOf<UKRItemDescriptor> itemDescriptor, AKRPlayerController* playerController )
{
	// Body of a multicast call: if the server makes the call, this runs there and on the clients
	// that have the creature.
	PlayConsumeItemEffect( itemDescriptor, playerController );
}
