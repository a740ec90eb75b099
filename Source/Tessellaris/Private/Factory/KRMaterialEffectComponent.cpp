/*
 * Shows a set of meshes in one effect material while an effect runs and then puts their own
 * materials back. SetMeshes comes first; Start, called directly or by a tick with mAutoStart,
 * caches the materials and replaces them with dynamic instances, and Stop restores them.
 * mOverrideMaterials holds the cache, and mMids holds the instances that
 * SetMaterialScalarParameterValue changes together. Subclasses hook in through PreStarted,
 * OnStarted, OnUpdate and OnEnded.
 */
#include "Factory/KRMaterialEffectComponent.h"

#include "Buildables/KRBuildable.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Rendering/KRProductionIndicatorInstanceComponent.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMaterialEffectComponent )

namespace MaterialEffect
{
	/** An instanced mesh shows the materials of its manager, so it must draw itself while the effect runs. */
	static void SetInstanced( UMeshComponent& mesh, bool instanced )
	{
		if( UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( &mesh ) )
		{
			Proxy->SetInstanced( instanced );
		}
		if( UKRProductionIndicatorInstanceComponent* const Indicator = Cast<UKRProductionIndicatorInstanceComponent>( &mesh ) )
		{
			Indicator->ForceUpdateVisuals();
		}
	}

	// Tries the parameter "Normal" first and "N" second. The result is null for a null material.
	static UTexture* FindNormalTexture( const UMaterialInterface* material )
	{
		UTexture* Texture = nullptr;
		if( material && !material->GetTextureParameterValue( TEXT( "Normal" ), Texture ) )
		{
			material->GetTextureParameterValue( TEXT( "N" ), Texture );
		}
		return Texture;
	}
}

UKRMaterialEffectComponent::UKRMaterialEffectComponent()
{
	PrimaryComponentTick.bCanEverTick = true;
	// Ticking starts with activation, which bAutoActivate brings about.
	PrimaryComponentTick.bStartWithTickEnabled = false;
	bAutoActivate = true;
}

void UKRMaterialEffectComponent::Deactivate()
{
	Super::Deactivate();
	// An effect that is not running must not announce an end here.
	if( mIsRunning )
	{
		Stop();
	}
}

void UKRMaterialEffectComponent::OnUnregister()
{
	Super::OnUnregister();

	// The listeners restore or destroy their actors, which is neither needed nor safe while the world goes away.
	if( const UWorld* const World = GetWorld(); World && !World->bIsTearingDown )
	{
		Stop();
	}
}

void UKRMaterialEffectComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	if( mAutoStart && !mIsRunning )
	{
		Start();
	}
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	OnUpdate( deltaTime );
}

// PreStarted runs while the meshes still have their own materials and is the last chance to call
// SetMeshes. OnStarted and the broadcast come after the replacement, so they can already set
// parameters on the new instances.
void UKRMaterialEffectComponent::Start()
{
	mIsRunning = true;
	PreStarted();
	InitializeMaterials();
	OnStarted();
	mOnStarted.Broadcast();
}

void UKRMaterialEffectComponent::Stop()
{
	// Cleared before the broadcasts, so a listener that deactivates the component does not enter
	// Stop a second time.
	mIsRunning = false;
	// Stop can run more than once, for example when DestroyComponent below unregisters the
	// component and OnUnregister calls it again. The flag keeps the listeners from hearing of the
	// end twice.
	if( !mHasEnded )
	{
		mHasEnded = true;
		mOnEnded.Broadcast();
		mOnEndedWithComponent.Broadcast( this );
	}
	// The listeners above still see the effect materials, while OnEnded finds the meshes restored.
	FinalizeMaterials();
	OnEnded();
	if( mAutoDestroy )
	{
		DestroyComponent();
	}
}

void UKRMaterialEffectComponent::OnUpdate_Implementation( float deltaTime ) {}

void UKRMaterialEffectComponent::OnEnded_Implementation() {}

void UKRMaterialEffectComponent::OnStarted_Implementation() {}

void UKRMaterialEffectComponent::PreStarted_Implementation() {}

void UKRMaterialEffectComponent::SetMeshes( const TArray<UMeshComponent*>& meshes )
{
	// Existing instances and cache entries belong to the current meshes. Swapping the list now
	// would leave the old meshes in the effect material for good.
	if( !mMids.IsEmpty() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::SetMeshes, This cannot be called after PreStarted." ), *GetName() );
		return;
	}
	mMeshes = meshes;
}

void UKRMaterialEffectComponent::GetMeshesBounds( bool onlyVisible, bool onlyColliding, FVector& out_origin, FVector& out_boxExtent ) const
{
	// The box starts out invalid, so the first mesh sets it instead of extending it from the
	// origin. If no mesh qualifies, origin and extent are both zero.
	FBox Box( ForceInit );
	for( const UMeshComponent* const Mesh : mMeshes )
	{
		if( !Mesh )
		{
			WarnOfMissingMesh( TEXT( "GetMeshesBounds" ) );
		}
		else if( Mesh->IsRegistered() && ( !onlyVisible || Mesh->IsVisible() ) && ( !onlyColliding || Mesh->IsCollisionEnabled() ) )
		{
			Box += Mesh->Bounds.GetBox();
		}
	}
	out_origin = Box.GetCenter();
	out_boxExtent = Box.GetExtent();
}

void UKRMaterialEffectComponent::SetMaterialScalarParameterValue( FName name, float value )
{
	for( UMaterialInstanceDynamic* const Instance : mMids )
	{
		Instance->SetScalarParameterValue( name, value );
	}
}

void UKRMaterialEffectComponent::InitializeMaterials()
{
	if( !mMaterial )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::Initialize, No material set." ), *GetName() );
		return;
	}

	// There is an entry for every mesh, but only replaced meshes fill one, packed at the front.
	// For a mesh, a null, a widget and another mesh, entries 0 and 1 are filled and 2 and 3 stay
	// empty. Entries are therefore looked up by component, not by position in mMeshes.
	mOverrideMaterials.SetNum( mMeshes.Num() );
	int32 CacheIndex = 0;
	for( UMeshComponent* const Mesh : mMeshes )
	{
		if( !Mesh )
		{
			WarnOfMissingMesh( TEXT( "InitializeMaterials" ) );
		}
		else if( Mesh->IsA<UWidgetComponent>() )
		{
			// A widget is hidden together with its children instead of getting the material.
			Mesh->SetVisibility( false, true );
		}
		else
		{
			MaterialEffect::SetInstanced( *Mesh, false );
			ReplaceMaterials( *Mesh, mOverrideMaterials[ CacheIndex++ ] );
		}
	}
}

void UKRMaterialEffectComponent::ReplaceMaterials( UMeshComponent& mesh, FCachedMaterialArray& out_cache )
{
	TryGetFNameFromMeshComponent( &mesh, out_cache.MeshFName );
	out_cache.MeshComponent = &mesh;
	// Two caches with different uses: the overrides are what gets restored, while
	// MaterialInterfaces keeps what each slot really showed, for GetCachedMaterialForComponent.
	out_cache.OverrideMaterials = mesh.OverrideMaterials;

	// Must be read before the loop replaces slot 0. All slots share this one normal map.
	UTexture* const Normal = MaterialEffect::FindNormalTexture( mesh.GetMaterial( 0 ) );
	for( int32 Slot = 0; Slot < mesh.GetNumMaterials(); ++Slot )
	{
		out_cache.MaterialInterfaces.Add( mesh.GetMaterial( Slot ) );

		UMaterialInstanceDynamic* const Instance = UMaterialInstanceDynamic::Create( mMaterial, &mesh );
		if( Normal )
		{
			Instance->SetTextureParameterValue( TEXT( "Normal" ), Normal );
		}
		mesh.SetMaterial( Slot, Instance );
		mMids.Add( Instance );
	}
}

void UKRMaterialEffectComponent::FinalizeMaterials()
{
	// An effect without a material, or one that never started, has replaced nothing.
	if( !mOverrideMaterials.IsEmpty() )
	{
		RestoreMeshes();
	}
	if( AKRBuildable* const Buildable = Cast<AKRBuildable>( GetOwner() ); IsValid( Buildable ) )
	{
		// Runs one tick after the meshes are restored. The timer is bound to the buildable, so it
		// lapses if the actor dies before then.
		Buildable->GetWorldTimerManager().SetTimerForNextTick( Buildable, &AKRBuildable::ApplyHasPowerCustomData );
	}
}

void UKRMaterialEffectComponent::RestoreMeshes() const
{
	for( UMeshComponent* const Mesh : mMeshes )
	{
		if( !Mesh )
		{
			WarnOfMissingMesh( TEXT( "FinalizeMaterials" ) );
		}
		else if( Mesh->IsA<UWidgetComponent>() )
		{
			Mesh->SetVisibility( true, true );
		}
		else
		{
			// Undoes the start in reverse order: the mesh has its own materials back before it
			// returns to instancing.
			RestoreMaterials( *Mesh );
			MaterialEffect::SetInstanced( *Mesh, true );
		}
	}
}

void UKRMaterialEffectComponent::RestoreMaterials( UMeshComponent& mesh ) const
{
	// Only the overrides come back. One that merely repeats the asset's material would keep the mesh out of the instance list of its equals.
	mesh.EmptyOverrideMaterials();
	if( const FCachedMaterialArray* const Cache = FindCachedMaterials( &mesh ); Cache && !Cache->MeshFName.IsNone() )
	{
		for( int32 Slot = 0; Slot < Cache->OverrideMaterials.Num(); ++Slot )
		{
			mesh.SetMaterial( Slot, Cache->OverrideMaterials[ Slot ] );
		}
	}
}

// The asset name is part of the match. A mesh that has been given another asset since the start
// finds no cache, so overrides meant for the old asset's slots are not put on the new one.
const FCachedMaterialArray* UKRMaterialEffectComponent::FindCachedMaterials( const UMeshComponent* mesh ) const
{
	FName MeshName;
	TryGetFNameFromMeshComponent( mesh, MeshName );
	return mOverrideMaterials.FindByPredicate(
		[ mesh, MeshName ]( const FCachedMaterialArray& cache ) { return cache.MeshComponent.Get() == mesh && cache.MeshFName == MeshName; } );
}

// Tells what a slot showed before the effect replaced it. Null for a mesh without a cache entry or
// a slot out of range.
UMaterialInterface* UKRMaterialEffectComponent::GetCachedMaterialForComponent( const UMeshComponent* meshComponent, int32 index ) const
{
	const FCachedMaterialArray* const Cache = FindCachedMaterials( meshComponent );
	return Cache && Cache->MaterialInterfaces.IsValidIndex( index ) ? Cache->MaterialInterfaces[ index ].Get() : nullptr;
}

// Writes NAME_None and returns false for other kinds of mesh component and for one without an
// asset.
bool UKRMaterialEffectComponent::TryGetFNameFromMeshComponent( const UMeshComponent* meshComponent, FName& out_name )
{
	const UObject* Asset = nullptr;
	if( const UStaticMeshComponent* const Static = Cast<UStaticMeshComponent>( meshComponent ) )
	{
		Asset = Static->GetStaticMesh();
	}
	else if( const USkeletalMeshComponent* const Skeletal = Cast<USkeletalMeshComponent>( meshComponent ) )
	{
		Asset = Skeletal->GetSkeletalMeshAsset();
	}
	out_name = Asset ? Asset->GetFName() : FName();
	return Asset != nullptr;
}

void UKRMaterialEffectComponent::WarnOfMissingMesh( const TCHAR* function ) const
{
	UE_LOG( LogGame, Warning, TEXT( "%s::UKRMaterialEffectComponent::%s. Mesh was null. Will skip." ), *GetName(), function );
}
