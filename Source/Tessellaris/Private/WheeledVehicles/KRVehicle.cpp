/*
 * Runs a drivable pawn whose body is a simulated skeletal mesh, and keeps its health, water,
 * driver and movement state in step between server and clients. The server decides and replicates,
 * while clients mostly apply what arrives. BeginPlay binds the mesh and health delegates and
 * registers the vehicle with the subsystem, EndPlay unbinds them, and Destroyed takes the vehicle
 * off the list. Tick turns the water flag from UpdatePhysicsVolume into the submerged state, which
 * changes the damping and can throw the driver out. Saved games carry the state of the physics
 * bodies, which Serialize collects and PostLoadGame hands back to the mesh.
 */
#include "WheeledVehicles/KRVehicle.h"

#include "AIController.h"
#include "AkAudioEvent.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/BoxComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "DamageTypes/KRDotReceiverComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/DamageEvents.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "Factory/KRSwatchGroup.h"
#include "GameFramework/PhysicsVolume.h"
#include "Hologram/KRHologram.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Replication/KRNetConstructionFunctionLibrary.h"
#include "Save/KRArchiveCount.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVehicle )

const FName AKRVehicle::VehicleMeshComponentName( TEXT( "VehicleMesh" ) );

AKRVehicle::AKRVehicle()
{
	mMesh = CreateDefaultSubobject<USkeletalMeshComponent>( VehicleMeshComponentName );
	mMesh->SetCollisionProfileName( UCollisionProfile::Vehicle_ProfileName );
	mMesh->SetGenerateOverlapEvents( true );
	mMesh->SetCanEverAffectNavigation( false );
	mMesh->BodyInstance.bSimulatePhysics = true;
	mMesh->BodyInstance.bNotifyRigidBodyCollision = true;
	// Continuous collision detection keeps a fast vehicle from passing through thin geometry
	// between two physics steps.
	mMesh->BodyInstance.bUseCCD = true;
	mMesh->bBlendPhysics = true;
	RootComponent = mMesh;
	// OnRep_IsSubmergedInWater returns to these two values when the vehicle comes out of the
	// water.
	mDefaultAngularDamping = mMesh->GetAngularDamping();
	mDefaultLinearDamping = mMesh->GetLinearDamping();

	mHealthComponent = CreateDefaultSubobject<UKRHealthComponent>( TEXT( "HealthComponent" ) );
	// The pointer to this component is replicated, so clients must be able to find their own copy
	// of it by its name.
	mHealthComponent->SetNetAddressable();

	mSwatchGroup = UKRSwatchGroup_Vehicle::StaticClass();
	bReplicates = true;
	// Clients do not load a placed vehicle from the map. They get it from the server alone.
	bNetLoadOnClient = false;
	// Without a class, BeginPlay spawns no self-driving controller and SelfDriverEnter refuses.
	// With automatic possession off, the engine does not put a controller of its own into the
	// vehicle either.
	AIControllerClass = nullptr;
	AutoPossessAI = EAutoPossessAI::Disabled;
}

void AKRVehicle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRVehicle, mIsSelfDriving );
	DOREPLIFETIME( AKRVehicle, mHealthComponent );
	DOREPLIFETIME( AKRVehicle, mIsSubmergedInWater );
	DOREPLIFETIME( AKRVehicle, mNetConstructionID );
	DOREPLIFETIME( AKRVehicle, mIsSimulated );
	DOREPLIFETIME( AKRVehicle, mMapText );
	DOREPLIFETIME( AKRVehicle, mCustomizationData );
	DOREPLIFETIME( AKRVehicle, mOwningPlayerState );
	DOREPLIFETIME( AKRVehicle, mMatchCustomizationDataWithPlayerState );
	// These two are sent only when the vehicle first reaches a client. A later change on the
	// server does not arrive at clients that already have it.
	DOREPLIFETIME_CONDITION( AKRVehicle, mBuiltWithRecipe, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRVehicle, mBuildEffectInstigator, COND_InitialOnly );
}

bool AKRVehicle::IsRelevancyOwnerFor( const AActor* replicatedActor, const AActor* actorOwner, const AActor* connectionActor ) const
{
	// While a player views the vehicle instead of his character, things that belong to the driver
	// must still count as owned by what he views, or they would stop replicating to him.
	return Super::IsRelevancyOwnerFor( replicatedActor, actorOwner, connectionActor ) || ( actorOwner && actorOwner == mDriver.Get() );
}

bool AKRVehicle::IsNetRelevantFor( const AActor* realViewer, const AActor* viewTarget, const FVector& srcLocation ) const
{
	// A dismantled vehicle is withheld from clients, except from the one that asked for its
	// construction. That client still has to receive it, because BeginPlay then removes the
	// pending hologram.
	return ( !mIsDismantled || UKRNetConstructionFunctionLibrary::IsRequestOf( realViewer, mNetConstructionID ) )
		&& Super::IsNetRelevantFor( realViewer, viewTarget, srcLocation );
}

void AKRVehicle::BeginPlay()
{
	if( HasAuthority() )
	{
		mHealthComponent->SetIsReplicated( true );
	}
	mMesh->PhysicsVolumeChangedDelegate.AddUniqueDynamic( this, &AKRVehicle::UpdatePhysicsVolume );
	if( IsValid( mHealthComponent ) )
	{
		mHealthComponent->DeathDelegate.AddUniqueDynamic( this, &AKRVehicle::Died );
		mHealthComponent->OnTakeAnyDamageDelegate.AddUniqueDynamic( this, &AKRVehicle::OnTakeDamage );
	}
	if( HasAuthority() && AIControllerClass )
	{
		// The controller stays idle until SelfDriverEnter lets it possess the vehicle. The vehicle
		// owns it and destroys it in EndPlay. A class that is no AI controller fails the cast
		// check.
		mSelfDrivingController = CastChecked<AAIController>( GetWorld()->SpawnActor<AController>( AIControllerClass ) );
	}

	Super::BeginPlay();

	if( mBuildEffectInstigator )
	{
		ExecuteBuildEffect();
	}
	// On a client, the subsystem may arrive later than the vehicle, so registration waits for it
	// instead of failing.
	UKRWhenReady::Call( this,
		[ this ]( AKRVehicleSubsystem& vehicles )
		{
			vehicles.AddVehicle( this );
			if( !HasAuthority() )
			{
				OnRep_CustomColorData(); // A swatch may have changed while the vehicle waited, and only the listed ones are repainted then.
			}
		} );
	if( mAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::AddGainSignificanceObjectToSignificanceManager( this, this, GetSignificanceRange() );
	}
	const bool IsOwnRequest = UKRNetConstructionFunctionLibrary::IsRequestOf( GetWorld()->GetFirstPlayerController(), mNetConstructionID );
	if( AKRBuildableSubsystem* const Buildables = IsOwnRequest ? AKRBuildableSubsystem::Get( GetWorld() ) : nullptr )
	{
		Buildables->RemovePendingConstructionHologram( mNetConstructionID );
	}
	InitializeCustomization();
	// The delegate reports only changes of the volume. A vehicle that starts in water would go
	// unnoticed without this first reading, and the simulated state needs the same first
	// application.
	UpdatePhysicsVolume( mMesh->GetPhysicsVolume() );
	OnIsSimulatedChanged();
}

void AKRVehicle::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	mMesh->PhysicsVolumeChangedDelegate.RemoveDynamic( this, &AKRVehicle::UpdatePhysicsVolume );
	if( IsValid( mHealthComponent ) )
	{
		mHealthComponent->DeathDelegate.RemoveDynamic( this, &AKRVehicle::Died );
		mHealthComponent->OnTakeAnyDamageDelegate.RemoveDynamic( this, &AKRVehicle::OnTakeDamage );
	}
	if( IsValid( mSelfDrivingController ) )
	{
		mSelfDrivingController->Destroy();
	}
	if( mAddToSignificanceManager )
	{
		UKRBlueprintFunctionLibrary::RemoveGainSignificanceObjectFromSignificanceManager( this, this );
	}
}

void AKRVehicle::Destroyed()
{
	// The vehicle leaves the list first, because Super::Destroyed leads to EndPlay. EndPlay also
	// runs without destruction, for example when the world closes, and then the vehicle is not
	// taken off the list.
	if( AKRVehicleSubsystem* const Vehicles = AKRVehicleSubsystem::Get( GetWorld() ) )
	{
		Vehicles->RemoveVehicle( this );
	}
	Super::Destroyed();
	if( AKRPlayerController* const Player = InputComponent ? GetWorld()->GetFirstPlayerController<AKRPlayerController>() : nullptr )
	{
		// A player may have got in and out while his line was bad. His vehicle then no longer knows him when it goes, but he still has its keys.
		ClearInputBindings( *Player );
	}
}

void AKRVehicle::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	// A pawn is locally controlled only if it has a controller, so the pointer can be used here
	// without a further test.
	if( IsLocallyControlled() && !Controller->IsLookInputIgnored() )
	{
		UpdateCamera( deltaTime );
	}
	if( mIsInWaterVolume )
	{
		UpdateSubmergedInWater( deltaTime );
	}
	else if( mIsSubmergedInWater && HasAuthority() )
	{
		// Out of the water volume, the state ends at once. The exit delay counts only inside the
		// volume, where the vehicle may bob at the surface.
		SubmergedInWaterUpdated( false );
	}
}

TSubclassOf<UKRItemDescriptor> AKRVehicle::GetBuiltWithDescriptor() const
{
	return mBuiltWithRecipe ? UKRRecipe::GetDescriptorForRecipe( mBuiltWithRecipe ).Get() : nullptr;
}

bool AKRVehicle::CanBeSampled() const
{
	const AKRRecipeManager* const Recipes = mBuiltWithRecipe ? AKRRecipeManager::Get( GetWorld() ) : nullptr;
	return Recipes && Recipes->IsRecipeAvailable( mBuiltWithRecipe );
}

// --- Saving ---

void FVehiclePhysicsData::Serialize( FArchive& ar )
{
	// Reading and writing share this order, so a change here makes the physics data of existing
	// saves unreadable unless it is tied to a version.
	ar << BoneName << BodyState.Position << BodyState.Quaternion << BodyState.AngVel << BodyState.LinVel << BodyState.Flags;
}

void AKRVehicle::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	// Other archives, such as those for duplicating objects, carry no physics data.
	if( !ar.IsSaveGame() )
	{
		return;
	}

	// Data from an earlier save must not mix with the new one, and a rejected load must leave
	// nothing behind.
	mStoredPhysicsData.Empty();
	if( ar.IsSaving() )
	{
		TArray<FName> Bones;
		mMesh->GetBoneNames( Bones );
		for( const FName Bone : Bones )
		{
			// Bones without a physics body yield no state and are left out, so the count is
			// usually smaller than the number of bones.
			if( FRigidBodyState State; mMesh->GetRigidBodyState( State, Bone ) )
			{
				mStoredPhysicsData.Add( { Bone, State } );
			}
		}
	}

	// Position, both velocities and the quaternion make 3 + 3 + 3 + 4 = 13 doubles, and the flags
	// add one byte, which gives 105 bytes. The bone name comes on top, so this is a lower bound:
	// 1000 remaining bytes cannot hold more than 9 states.
	constexpr int64 MinBytesPerState = 13 * sizeof( double ) + 1;
	int32 Num = mStoredPhysicsData.Num();
	ar << Num;
	// The count is checked before the array grows, so that a damaged save cannot demand a huge
	// allocation. The array is still empty on return, and PostLoadGame then restores nothing.
	if( ar.IsLoading() && !CheckArchiveCount( ar, Num, MinBytesPerState ) )
	{
		return;
	}
	mStoredPhysicsData.SetNum( Num );
	for( FVehiclePhysicsData& Data : mStoredPhysicsData )
	{
		Data.Serialize( ar );
	}
	// States read before the error are dropped as well, so the bodies are not moved to half-read
	// positions.
	if( ar.IsError() )
	{
		mStoredPhysicsData.Empty();
	}
}

void AKRVehicle::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	for( FVehiclePhysicsData& Data : mStoredPhysicsData )
	{
		// The saved bits stay, and this one marks the state as a target that the engine still has
		// to apply.
		Data.BodyState.Flags |= ERigidBodyFlags::NeedsUpdate;
		mMesh->SetRigidBodyReplicatedTarget( Data.BodyState, Data.BoneName );
	}
	mStoredPhysicsData.Empty();

	constexpr int32 FirstVersionWithRecipe = 22;
	// A vehicle from version 21 without a recipe gets one looked up. From version 22 on, a missing
	// recipe is left as it is.
	if( const AKRSchematicManager* const Schematics = saveVersion < FirstVersionWithRecipe && !mBuiltWithRecipe ? AKRSchematicManager::Get( GetWorld() )
																												: nullptr )
	{
		mBuiltWithRecipe = Schematics->FixupSave_FindBuiltByRecipe( this );
	}
}

// --- Water ---

void AKRVehicle::UpdatePhysicsVolume( APhysicsVolume* physicsVolume ) { mIsInWaterVolume = physicsVolume && physicsVolume->bWaterVolume; }

void AKRVehicle::UpdateSubmergedInWater( float deltaTime )
{
	// The last argument makes this an acceleration, independent of mass. With a gravity of -980 it
	// pushes upwards with 980, which cancels the fall of the root body.
	const auto Float = [ this ] { mMesh->AddForce( FVector( 0.0, 0.0, -GetWorld()->GetGravityZ() ), NAME_None, true ); };
	if( !HasAuthority() )
	{
		if( mIsSubmergedInWater )
		{
			Float(); // Otherwise, the copy would fall to the bottom again and again while the vehicle slowly sinks.
		}
		return;
	}
	const APhysicsVolume* const Water = mMesh->GetPhysicsVolume();
	// The points are relative to the actor and turn with it. One point under water is enough, and
	// with an empty list the vehicle never counts as submerged.
	const bool IsSubmerged = mDisabledByWaterLocations.ContainsByPredicate(
		[ this, Water ]( const FVector& point ) { return Water->EncompassesPoint( GetActorTransform().TransformPosition( point ) ); } );
	// Going under takes effect at once, but coming up only after a full second with all points
	// dry. A vehicle that surfaces for 0.4 seconds and dips again stays submerged, and its delay
	// starts anew at 1. This keeps the state from flickering at the surface.
	if( IsSubmerged != mIsSubmergedInWater && ( IsSubmerged || mWaterExitDelay <= 0.f ) )
	{
		SubmergedInWaterUpdated( IsSubmerged );
	}

	if( IsSubmerged )
	{
		mWaterExitDelay = 1.f;
		Float();
	}
	else if( mWaterExitDelay > 0.f )
	{
		mWaterExitDelay -= deltaTime;
	}
}

// Clients get here through replication. The server calls it from SubmergedInWaterUpdated, since it
// receives no such notification for its own changes.
void AKRVehicle::OnRep_IsSubmergedInWater()
{
	mMesh->SetAngularDamping( mIsSubmergedInWater ? mSubmergedAngularDamping : mDefaultAngularDamping );
	mMesh->SetLinearDamping( mIsSubmergedInWater ? mSubmergedLinearDamping : mDefaultLinearDamping );
}

void AKRVehicle::SubmergedInWaterUpdated( bool isSubmerged )
{
	mIsSubmergedInWater = isSubmerged;
	OnRep_IsSubmergedInWater();
	// A self-driving vehicle keeps its driver under water.
	if( isSubmerged && !mIsSelfDriving )
	{
		KickAllPlayers();
	}
}

void AKRVehicle::KickAllPlayers()
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::KickAllPlayers(), must be called on server." ), *GetName() );
		return;
	}
	Server_DriverLeave();
}

// --- Damage and death ---

float AKRVehicle::TakeDamage( float damageAmount, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser )
{
	// The vehicle takes nothing here and reports 0 even if the driver is hit. Damage is passed on
	// only if its type is a listed one or derives from one. Without a type or a driver, it is
	// dropped.
	const UClass* const Type = damageEvent.DamageTypeClass;
	const auto IsOfType = [ Type ]( TSubclassOf<UKRDamageType> redirected ) { return redirected && Type->IsChildOf( redirected ); };
	if( Type && IsValid( mDriver ) && mDamageTypesRedirectedToDriver.ContainsByPredicate( IsOfType ) )
	{
		mDriver->TakeDamage( damageAmount, damageEvent, eventInstigator, damageCauser );
	}
	return 0.f;
}

void AKRVehicle::OnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	NotifyOnTakeDamage( damagedActor, damageAmount, damageType, instigatedBy, damageCauser );
}

void AKRVehicle::Died( AActor* thisActor )
{
	// The driver has to get out while the vehicle still exists. Clients leave that to the server.
	if( HasAuthority() )
	{
		DriverLeave( false );
	}
	DestroyVehicle();
	ReceiveDied( thisActor );
}

void AKRVehicle::TurnOffAndDestroy()
{
	if( HasAuthority() )
	{
		// The vehicle stands still for two more seconds, still replicated, so that its last state
		// can reach the clients before the life span destroys it.
		SetActorTickEnabled( false );
		SetLifeSpan( 2.f );
		SetReplicates( true );
	}
}

// --- Drivers ---

bool AKRVehicle::DriverEnter( AKRCharacterPlayer* driver )
{
	if( !Super::DriverEnter( driver ) )
	{
		return false;
	}
	// The component exists only while someone drives. DriverLeave destroys it, after which it is
	// no longer valid, and the next driver gets a new one.
	if( !IsValid( mDOTReceiverComponent ) )
	{
		mDOTReceiverComponent = NewObject<UKRDotReceiverComponent>( this );
		mDOTReceiverComponent->RegisterComponent();
	}
	mIsSelfDriving = false;
	return true;
}

bool AKRVehicle::DriverLeave( bool keepDriving )
{
	if( !Super::DriverLeave( keepDriving ) )
	{
		return false;
	}
	mIsSelfDriving = false;
	if( IsValid( mDOTReceiverComponent ) )
	{
		mDOTReceiverComponent->DestroyComponent();
	}
	return true;
}

void AKRVehicle::OnDrivingStatusChanged() { mIsDriving ? ReceiveOnVehicleStartup() : ReceiveOnVehicleShutDown(); }

bool AKRVehicle::SelfDriverEnter( AAIController* ai )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::SelfDriverEnter(), must be called on server." ), *GetName() );
		return false;
	}
	// The given controller is only asked about here. The one that takes the wheel below is always
	// the vehicle's own.
	if( !CanSelfDriverEnter( ai ) )
	{
		UE_LOG( LogGame, Log, TEXT( "%s::SelfDriverEnter(), self-driver could not enter." ), *GetName() );
		return false;
	}
	if( !mSelfDrivingController )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::SelfDriverEnter(), no controller spawned." ), *GetName() );
		return false;
	}
	mSelfDrivingController->Possess( this );
	SetDriving( true );
	mIsSelfDriving = true;
	return true;
}

// --- Simulated and real movement ---

void AKRVehicle::SetSimulated( bool isSimulated )
{
	// Forced real mode beats forced simulation, which beats the request. With both forced, the
	// result is real, whatever the caller asks for.
	const bool Effective = ( mForceSimulationMode || isSimulated ) && !mForceRealMode;
	if( HasAuthority() && Effective != mIsSimulated )
	{
		mIsSimulated = Effective;
		OnIsSimulatedChanged();
	}
}

// These two bypass the overrides, which ignore a request for the state that the vehicle is in.
void AKRVehicle::SetForceRealMode( bool force )
{
	// Lifting the force does not bring back the earlier state. A simulated vehicle that was forced
	// to be real has mIsSimulated false by then, and it stays real until simulation is requested
	// or forced.
	mForceRealMode = force;
	AKRVehicle::SetSimulated( mIsSimulated );
}

void AKRVehicle::SetForceSimulationMode( bool force )
{
	mForceSimulationMode = force;
	AKRVehicle::SetSimulated( mIsSimulated );
}
