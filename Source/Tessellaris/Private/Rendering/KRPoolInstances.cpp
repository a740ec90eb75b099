/*
 * Creates the components of a visual pool and brings them in line with the items they draw. Create
 * registers a component and wraps it in the subclass for the pool's type. Claim, Release,
 * SetItems, Remove and MarkDirty change only links, lists and dirty flags; Update later takes
 * those flags and hands them to the subclass's UpdateComponent, which alters the component. Meshes
 * and lights serve one item each and ask its building for settings through the data reader
 * interface, while an instanced mesh draws a whole list from the items' transforms alone.
 */
#include "Rendering/KRPoolInstances.h"

#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildableFoundation.h"
#include "CollisionQueryParams.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Components/SpotLightComponent.h"
#include "Engine/HitResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "KRLogCategories.h"
#include "LandscapeProxy.h"
#include "Materials/MaterialInterface.h"
#include "Rendering/KRPoolDataReaderInterface.h"
#include "Rendering/KRPoolSettings.h"

// ---------------------------------------------------------------------------------------------------------------------
// Components

static UActorComponent* CreatePooledMesh( const FKRPoolType& type, APoolRoot& root )
{
	const bool IsInstanced = type.Type == EPoolType::EPT_InstanceMesh;
	UClass* const Class = IsInstanced ? UInstancedStaticMeshComponent::StaticClass() : UStaticMeshComponent::StaticClass();
	UStaticMeshComponent* const Mesh = NewObject<UStaticMeshComponent>( &root, Class );
	Mesh->SetMobility( EComponentMobility::Static );
	// An instanced mesh can stay visible, since it draws nothing without instances. A single mesh
	// stays hidden until an update finds that it has an item.
	Mesh->SetVisibility( IsInstanced );
	Mesh->SetStaticMesh( type.mVisual_Mesh.LoadSynchronous() );
	Mesh->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Mesh->SetCanEverAffectNavigation( false );
	Mesh->SetCastShadow( false );
	Mesh->SetAffectDistanceFieldLighting( false );
	// FPoolMeshComponent writes the building's color to these same three floats, so ones stand for
	// plain white.
	Mesh->SetCustomPrimitiveDataVector3( 0, FVector::OneVector );
	return Mesh;
}

static UActorComponent* CreatePooledLight( APoolRoot& root )
{
	USpotLightComponent* const Light = NewObject<USpotLightComponent>( &root );
	// Being movable lets the light take a new transform while it is registered, unlike the static
	// meshes.
	Light->SetMobility( EComponentMobility::Movable );
	Light->SetVisibility( false );
	Light->SetCastShadows( false );
	return Light;
}

TUniquePtr<FPoolInstanceBase> FPoolInstanceBase::Create( const FKRPoolType& type, APoolRoot& root )
{
	TUniquePtr<FPoolInstanceBase> Instance;
	switch( type.Type )
	{
	case EPoolType::EPT_StaticMesh: Instance = MakeUnique<FPoolMeshComponent>(); break;
	case EPoolType::EPT_InstanceMesh: Instance = MakeUnique<FPoolInstanceComponent>(); break;
	case EPoolType::EPT_Light: Instance = MakeUnique<FPoolLightComponent>(); break;
	// Returning here, before any component is made, leaves nothing behind in the root for a type
	// without components.
	default: return nullptr;
	}
	UActorComponent* const Component = type.Type == EPoolType::EPT_Light ? CreatePooledLight( root ) : CreatePooledMesh( type, root );
	Component->RegisterComponent();
	root.Components.Add( Component );
	// This is a weak pointer, so it does not keep the component alive. Update and DestroyComponent
	// therefore test it before use.
	Instance->mComponent = Component;
	return Instance;
}

void FPoolInstanceBase::DestroyComponent()
{
	if( UActorComponent* const Component = mComponent.Get() )
	{
		Component->DestroyComponent( false );
	}
}

void FPoolInstanceBase::Claim( FPoolItem& item )
{
	// Item and instance point at each other, and both must be free. Overwriting either link would
	// leave a third party pointing at something that no longer points back.
	check( !mItem && !item.mInstance );
	mItem = &item;
	item.mInstance = this;
	mDirtyFlags = EPoolInstanceFlags::Dirty_Any;
}

void FPoolInstanceBase::Release()
{
	if( mItem )
	{
		mItem->mInstance = nullptr;
		mItem = nullptr;
		// The next update must still run after the item is gone, because that is what hides the
		// component.
		mDirtyFlags = EPoolInstanceFlags::Dirty_Any;
	}
}

void FPoolInstanceBase::Update( const FKRPoolType& type, bool isForced )
{
	const bool IsRemoved = mItem && !mItem->mBuilding.IsValid(); // The background thread has not yet carried out its request.
	// Leaving before the flags are cleared keeps the pending changes for a later update. A forced
	// update also stops here when the building is gone, so the component keeps its last look until
	// the item is released.
	if( IsRemoved || ( mDirtyFlags == EPoolInstanceFlags::None && !isForced ) )
	{
		return;
	}
	const uint8 Flags = isForced ? uint8( 0xff ) : mDirtyFlags;
	mDirtyFlags = EPoolInstanceFlags::None;
	if( mComponent.IsValid() )
	{
		UpdateComponent( type, Flags );
	}
}

UObject* FPoolInstanceBase::FindDataReader() const
{
	// The item is dereferenced without a test, so callers must first make sure that the instance
	// is not free.
	AKRBuildable* const Building = mItem->mBuilding.Get();
	return Building && Building->GetClass()->ImplementsInterface( UKRPoolDataReaderInterface::StaticClass() ) ? Building : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The ground

/** Returns the class of the actor that was hit, or of the building whose instance was hit. */
static const UClass* GetHitClass( const FHitResult& hit )
{
	FInstanceHandle Instance;
	// A hit on an instance reports the manager as its actor, which says nothing about the
	// building. The handle is resolved first to a lightweight building, which has no actor of its
	// own, and otherwise to the actor that owns the instance. The caller must have ruled out a hit
	// without an actor.
	if( !hit.GetActor()->IsA<AAbstractInstanceManager>() || !AAbstractInstanceManager::ResolveHit( hit, Instance ) )
	{
		return hit.GetActor()->GetClass();
	}
	FLightweightBuildableInstanceRef Lightweight;
	if( AKRLightweightBuildableSubsystem::ResolveLightweightInstance( Instance, Lightweight ) )
	{
		return Lightweight.BuildableClass;
	}
	return Instance.GetOwner() ? Instance.GetOwner()->GetClass() : nullptr;
}

bool FPoolInstanceBase::ResolveHitResults( const TArray<FHitResult>& hits, const TArray<UClass*>& classes, FVector& out_location, float& inout_distance )
{
	bool HasFound = false;
	for( const FHitResult& Hit : hits )
	{
		// The limit shrinks with each match, so the hits need no order. With a limit of 1000 and
		// matching hits at 800, 300 and 500, the first two are accepted in turn, 500 is rejected,
		// and 300 remains. At equal distances the earlier hit wins. These cheap tests also spare
		// resolving the instance of a hit that cannot win.
		if( !Hit.bBlockingHit || Hit.Distance >= inout_distance || !Hit.GetActor() )
		{
			continue;
		}
		const UClass* const HitClass = GetHitClass( Hit );
		if( HitClass && classes.ContainsByPredicate( [ HitClass ]( const UClass* wanted ) { return HitClass->IsChildOf( wanted ); } ) )
		{
			inout_distance = Hit.Distance;
			out_location = Hit.Location;
			HasFound = true;
		}
	}
	return HasFound;
}

bool FPoolInstanceBase::FindGround( const UWorld* world, const FVector& start, const FVector& direction, FVector& out_location, float& inout_distance )
{
	constexpr float SweepRadius = 50.f;
	TArray<FHitResult> Hits;
	// The direction must have unit length, since inout_distance serves both as the length of the
	// sweep and as the limit for its hits. A multi sweep is used so that other static objects in
	// the way do not hide the ground behind them.
	world->SweepMultiByObjectType( Hits, start, start + direction * inout_distance, FQuat::Identity, FCollisionObjectQueryParams( ECC_WorldStatic ),
		FCollisionShape::MakeSphere( SweepRadius ) );
	return ResolveHitResults( Hits, { AKRBuildableFoundation::StaticClass(), ALandscapeProxy::StaticClass() }, out_location, inout_distance );
}

// ---------------------------------------------------------------------------------------------------------------------
// Meshes

void FPoolMeshComponent::UpdateComponent( const FKRPoolType& type, uint8 flags )
{
	UStaticMeshComponent* const Mesh = CastChecked<UStaticMeshComponent>( mComponent.Get() );
	Mesh->SetVisibility( !IsFree() );
	if( IsFree() )
	{
		// The tint goes back to white, so the next item does not inherit the color of this one.
		Mesh->SetCustomPrimitiveDataVector3( 0, FVector::OneVector );
		return;
	}

	FTransform Transform = mItem->mTransform;
	FLinearColor Color = FLinearColor::White;
	if( UObject* const Reader = FindDataReader() )
	{
		const bool IsCustom = IKRPoolDataReaderInterface::Execute_DoesNeedCustomTransform( Reader );
		if( IsCustom )
		{
			Transform = IKRPoolDataReaderInterface::Execute_GetCustomTransform( Reader );
		}
		// The direction is taken before the rotation is changed below. A custom transform aims
		// along its X axis, any other straight down its own Z axis.
		const FVector Direction = IsCustom ? Transform.GetUnitAxis( EAxis::X ) : -Transform.GetUnitAxis( EAxis::Z );
		float Distance = IKRPoolDataReaderInterface::Execute_GetMeshSettings( Reader ).mMaxTraceDistance;
		FVector Ground;
		if( type.bAdjustHeight && FindGround( Mesh->GetWorld(), Transform.GetLocation(), Direction, Ground, Distance ) )
		{
			constexpr double MeshLength = 100.0;
			// The mesh is taken to be 100 units long, so ground found at 1500 gives a Z scale of
			// 15. If none is found, the transform keeps its scale.
			Transform.SetScale3D( FVector( 1.0, 1.0, Distance / MeshLength ) );
		}
		if( IsCustom )
		{
			// The mesh hangs down from its origin, and must point along the forward axis.
			FRotator Rotation = Transform.Rotator();
			// For a level transform without roll, a pitch of 90 turns the mesh's downward axis to
			// where the forward axis pointed.
			Rotation.Pitch += 90.0;
			Transform.SetRotation( Rotation.Quaternion() );
		}
		Color = IKRPoolDataReaderInterface::Execute_GetMeshColor( Reader );
	}
	Mesh->SetCustomPrimitiveDataVector3( 0, FVector( Color.R, Color.G, Color.B ) );

	// A static mesh can only be moved while it is not registered.
	Mesh->UnregisterComponent();
	Mesh->SetWorldTransform( Transform );
	Mesh->RegisterComponent();
}

void FPoolInstanceComponent::SetItems( const TArray<FPoolItem*>& items )
{
	// This compares the pointers and their order, not the transforms. An item that changes in
	// place needs MarkDirty to be drawn anew.
	if( mItems != items )
	{
		mItems = items;
		mDirtyFlags = EPoolInstanceFlags::Dirty_Any;
	}
}

void FPoolInstanceComponent::Remove( FPoolItem& item )
{
	// An item has to be removed before it is deleted, because UpdateComponent dereferences all
	// items in the list. RemoveSwap fills the gap with the last item, so the order may change.
	if( mItems.RemoveSwap( &item ) > 0 )
	{
		mDirtyFlags = EPoolInstanceFlags::Dirty_Any;
	}
}

void FPoolInstanceComponent::UpdateComponent( const FKRPoolType& type, uint8 flags )
{
	UInstancedStaticMeshComponent* const Mesh = CastChecked<UInstancedStaticMeshComponent>( mComponent.Get() );
	TArray<FTransform> Transforms;
	Transforms.Reserve( mItems.Num() );
	for( const FPoolItem* const Item : mItems )
	{
		Transforms.Add( Item->mTransform );
	}
	Mesh->ClearInstances();
	// All instances are rebuilt from the list, whatever the flags say. The last argument marks the
	// transforms as world space, and the one before it declines the new indices.
	Mesh->AddInstances( Transforms, false, true );
}

// ---------------------------------------------------------------------------------------------------------------------
// Lights

void FPoolLightComponent::UpdateComponent( const FKRPoolType& type, uint8 flags )
{
	USpotLightComponent* const Light = CastChecked<USpotLightComponent>( mComponent.Get() );
	Light->SetVisibility( !IsFree() );
	if( IsFree() )
	{
		return;
	}
	UObject* const Reader = FindDataReader();
	const bool IsCustom = Reader && IKRPoolDataReaderInterface::Execute_DoesNeedCustomTransform( Reader );
	// The transform has to be set before the search for the ground, which starts at the light's
	// location and follows its forward axis.
	Light->SetWorldTransform( IsCustom ? IKRPoolDataReaderInterface::Execute_GetCustomTransform( Reader ) : mItem->mTransform );
	Light->SetLightFunctionMaterial( Reader ? IKRPoolDataReaderInterface::Execute_GetLightMaterialFunction( Reader ) : nullptr );
	if( !Reader )
	{
		UE_LOG( LogPoolSystem, Error, TEXT( "Failed to recieve settings, ensure they are implemented" ) );
		Light->SetIntensity( 0.f ); // It may have been the light of another building.
		return;
	}

	const FPoolLightSettings Settings = IKRPoolDataReaderInterface::Execute_GetLightSettings( Reader );
	if( type.bAdjustHeight && flags & EPoolInstanceFlags::Dirty_EnvironmentContext )
	{
		constexpr float Margin = 500.f;
		float Distance = Settings.mMaxTraceDistance;
		FVector Ground = FVector::ZeroVector;
		const bool HasGround = FindGround( Light->GetWorld(), Light->GetComponentLocation(), Light->GetForwardVector(), Ground, Distance );
		// A light fades to nothing at its attenuation radius, so the margin lets it still reach
		// the ground. Ground at 1200 gives a radius of 1700; without ground, Distance is still the
		// full trace distance.
		Light->SetAttenuationRadius( Distance + Margin );
		// Without ground this stays zero, which makes the relevance fall back to the item's own
		// location. The radius is then zero too. With ground at 1000 and an inner angle of 45
		// degrees, it is 500.
		mItem->mLocationOverride = Ground;
		mItem->mRadius = HasGround ? FMath::Tan( FMath::DegreesToRadians( Settings.mInnerConeAngle ) ) * Distance * 0.5f : 0.f;
	}
	if( flags & EPoolInstanceFlags::Dirty_ColorState )
	{
		const float Brightness = FMath::Clamp( IKRPoolDataReaderInterface::Execute_GetLightIntensity( Reader ), 0.f, 1.f );
		// A building intensity of 0.25 between a minimum of 100 and a maximum of 500 gives 200.
		// The clamp keeps the result within those two bounds.
		Light->SetIntensity( FMath::Lerp( Settings.mMinIntensity, Settings.mMaxIntensity, Brightness ) );
		Light->SetLightColor( IKRPoolDataReaderInterface::Execute_GetLightColor( Reader ), true );
		Light->SetOuterConeAngle( Settings.mOuterConeAngle );
		Light->SetInnerConeAngle( Settings.mInnerConeAngle );
		Light->SetLightFalloffExponent( Settings.mLightFalloff );
	}

	const float DrawRange = Settings.mDefaultDrawRange * type.mCachedRelevancyScaleScalabilityValue;
	Light->MaxDrawDistance = DrawRange;
	// The fade lies inside the draw range. A default range of 10000 at a scale of 0.5 draws up to
	// 5000, and a fade share of 0.2 starts fading at 4000.
	Light->MaxDistanceFadeRange = Settings.mFadePercentage * DrawRange;
	Light->SetCastShadows( Settings.mCastShadows.GetValue( type.mCachedQualityScalabilityValue ) );
	Light->bUseRayTracedDistanceFieldShadows = Settings.mCastDFShadows.GetValue( type.mCachedQualityScalabilityValue );
	// Several values above are written straight to fields, which the renderer does not notice
	// until the render state is rebuilt.
	Light->MarkRenderStateDirty();
}
