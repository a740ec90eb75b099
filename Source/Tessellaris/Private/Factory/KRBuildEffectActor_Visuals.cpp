#include "Factory/KRBuildEffectActor.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Buildables/KRBuildableSignSupport.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMesh.h"
#include "Factory/KRBuildEffectParameters.h"
#include "Factory/KRMaterialEffectComponent.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Math/RotationMatrix.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/SkeletalMeshRenderData.h"

struct AKRBuildEffectActor::FProxySource
{
	// The left transform applies first: the instance is placed relative to the building, then
	// moved with the building into the world.
	FProxySource( const FInstanceData& instance, const FTransform& buildingTransform, const TArray<float>& customData )
		: Mesh( instance.StaticMesh )
		, Transform( instance.RelativeTransform * buildingTransform )
		, OverrideMaterials( instance.OverridenMaterials )
		, CustomData( customData )
	{}

	FProxySource( const UStaticMeshComponent& component, const TArray<float>& customData )
		: Mesh( component.GetStaticMesh() )
		, Transform( component.GetComponentTransform() )
		, OverrideMaterials( component.OverrideMaterials )
		, CustomData( customData )
	{}

	UStaticMesh* Mesh;
	FTransform Transform;
	// These two members refer to arrays owned by others, so a source must not outlive the
	// instance, component or custom data it was made from. The callers build it as a temporary for
	// a single call.
	const TArray<TObjectPtr<UMaterialInterface>>& OverrideMaterials;
	const TArray<float>& CustomData;
};

namespace BuildEffectVisuals
{
	static bool WantsProxy( const UMeshComponent& mesh )
	{
		if( mesh.ComponentHasTag( TEXT( "BuildEffectIgnore" ) ) || mesh.ComponentHasTag( TEXT( "CustomMaterial" ) ) )
		{
			return false;
		}
		// A mesh that is drawn as an instance is invisible itself.
		const UKRColoredInstanceMeshProxy* const Instanced = Cast<UKRColoredInstanceMeshProxy>( &mesh );
		return mesh.IsVisible() || ( Instanced && !Instanced->ShouldBlockInstancing() );
	}

	/** Returns the factors by which the building stretches the instances of its class. */
	static FVector GetInstanceStretch( const AKRBuildable& buildable )
	{
		// A beam of length 800 with a default length of 400 gives a factor of 2 along Z. The check
		// for a positive default length prevents a division by zero.
		if( const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( &buildable ); Beam && Beam->GetDefaultLength() > 0.f )
		{
			return FVector( 1., 1., Beam->GetLength() / Beam->GetDefaultLength() );
		}
		if( const AKRBuildableSignSupport* const Support = Cast<AKRBuildableSignSupport>( &buildable ) )
		{
			return FVector( Support->GetPoleScale().X, Support->GetPoleScale().Y, 1. );
		}
		return FVector::OneVector;
	}

	/** Returns the number of sections in the first level of detail. The component must show a static or a skeletal mesh. */
	static int32 CountSections( const UMeshComponent& mesh )
	{
		// Also covers the spline segments of belts and pipes, as a spline mesh component is a
		// static mesh component.
		if( const UStaticMeshComponent* const Static = Cast<UStaticMeshComponent>( &mesh ) )
		{
			return Static->GetStaticMesh()->GetNumSections( 0 );
		}
		const FSkeletalMeshRenderData* const RenderData = CastChecked<USkeletalMeshComponent>( &mesh )->GetSkeletalMeshAsset()->GetResourceForRendering();
		return RenderData && !RenderData->LODRenderData.IsEmpty() ? RenderData->LODRenderData[ 0 ].RenderSections.Num() : 0;
	}

	static UKRBuildEffectMaterialSwapAssetData* GetSwapData( UMaterialInterface* material )
	{
		return material ? material->GetAssetUserData<UKRBuildEffectMaterialSwapAssetData>() : nullptr;
	}

	/** Returns the swap data of the nearest parent that has any, or null. */
	static const UKRBuildEffectMaterialSwapAssetData* FindInheritedSwapData( const UMaterialInterface* material )
	{
		// Guards against a chain of parents that leads back to itself. The search starts at the
		// parent, as the caller has already looked at the slot's own material. A base material has
		// no parent, which gives null.
		TArray<const UMaterialInstance*, TInlineAllocator<4>> Seen;
		for( const UMaterialInstance* Instance = Cast<UMaterialInstance>( material ); Instance && !Seen.Contains( Instance );
			Instance = Cast<UMaterialInstance>( Instance->Parent ) )
		{
			if( const UKRBuildEffectMaterialSwapAssetData* const Swap = GetSwapData( Instance->Parent ) )
			{
				return Swap;
			}
			Seen.Add( Instance );
		}
		return nullptr;
	}
}

void AKRBuildEffectActor::CreateVisuals()
{
	TArray<AKRBuildablePipeBase*> Pipes;
	TArray<AKRBuildableConveyorBelt*> Belts;
	TArray<AKRBuildable*> Others;
	for( const TWeakObjectPtr<AKRBuildable>& Member : mBuildables )
	{
		// The members are weak pointers, so a building may be gone by now.
		if( !Member.IsValid() || IsRemoved( *Member ) )
		{
			continue;
		}
		if( AKRBuildablePipeBase* const Pipe = Cast<AKRBuildablePipeBase>( Member.Get() ) )
		{
			Pipes.Add( Pipe );
		}
		else if( AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>( Member.Get() ) )
		{
			Belts.Add( Belt );
		}
		else
		{
			Others.Add( Member.Get() );
		}
	}

	CreateSplineVisuals( Belts, Pipes );
	for( const FBuildEffectLightweightEntry& Entry : mLightweightEntries )
	{
		CreateLightweightProxies( Entry );
	}
	for( AKRBuildable* const Buildable : Others )
	{
		CreateBuildableProxies( *Buildable );
	}

	FVector Origin, Extent;
	// The proxies have no collision, so the first argument must be false, or they would not count
	// towards the bounds. For the same reason this comes after all proxies are made.
	GetActorBounds( false, Origin, Extent, false );
	mBounds = FBox( Origin - Extent, Origin + Extent );
}

void AKRBuildEffectActor::CreateLightweightProxies( const FBuildEffectLightweightEntry& entry )
{
	if( entry.AbstractInstanceData )
	{
		FProxyList& Proxies = mComponentsByLightweightEntry.FindOrAdd( entry.GetKey() );
		for( const FInstanceData& Instance : entry.AbstractInstanceData->GetInstanceData() )
		{
			CreateStaticProxy( { Instance, entry.RuntimeData.Transform, entry.RuntimeData.CustomizationData.Data }, Proxies );
		}
	}
}

void AKRBuildEffectActor::CreateBuildableProxies( AKRBuildable& buildable )
{
	FProxyList& Proxies = mComponentsByBuildable.FindOrAdd( &buildable );
	const TArray<float>& CustomData = buildable.GetCustomizationData_Native().Data;

	if( buildable.DoesContainLightweightInstances_Native() )
	{
		const FVector Stretch = BuildEffectVisuals::GetInstanceStretch( buildable );
		for( FInstanceData& Instance : IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( &buildable ) )
		{
			// The stretch multiplies the scale of the instance, so it acts along the instance's
			// own axes. A scale of (2, 1, 1) with a stretch of (1, 1, 2) becomes (2, 1, 2).
			Instance.RelativeTransform.SetScale3D( Instance.RelativeTransform.GetScale3D() * Stretch );
			CreateStaticProxy( { Instance, buildable.GetActorTransform(), CustomData }, Proxies );
		}
	}
	for( const UStaticMeshComponent* const Mesh : TInlineComponentArray<UStaticMeshComponent*>( &buildable ) )
	{
		if( BuildEffectVisuals::WantsProxy( *Mesh ) )
		{
			CreateStaticProxy( { *Mesh, CustomData }, Proxies );
		}
	}
	for( const USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>( &buildable ) )
	{
		if( BuildEffectVisuals::WantsProxy( *Mesh ) )
		{
			CreateSkeletalProxy( *Mesh, CustomData, Proxies );
		}
	}
	if( const UKRFactoryLegsComponent* const Legs = buildable.FindComponentByClass<UKRFactoryLegsComponent>() )
	{
		TArray<FInstanceData> LegInstances;
		Legs->CreateLegInstances( LegInstances );
		for( const FInstanceData& Instance : LegInstances )
		{
			CreateStaticProxy( { Instance, buildable.GetActorTransform(), CustomData }, Proxies );
		}
	}
}

void AKRBuildEffectActor::CreateStaticProxy( const FProxySource& source, FProxyList& out_proxies )
{
	if( !source.Mesh )
	{
		return;
	}

	UStaticMeshComponent* const Proxy = NewObject<UStaticMeshComponent>( this );
	Proxy->SetStaticMesh( source.Mesh );
	Proxy->SetWorldTransform( source.Transform );
	Proxy->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	// Forced levels count from 1, and 0 means automatic, so this pins the most detailed level, the
	// one whose sections CountSections counts.
	Proxy->SetForcedLodModel( 1 );
	// Must precede ResolveMaterial, which reads the current material of each slot from the proxy.
	Proxy->OverrideMaterials = source.OverrideMaterials;
	SetCustomDataOnProxy( *Proxy, source.CustomData );
	ResolveMaterial( Proxy, source.OverrideMaterials );
	mMeshComponents.Add( Proxy );
	out_proxies.Add( Proxy );

	if( !mIsBlueprint )
	{
		// The shadow falls from a hidden copy of the proxy.
		UStaticMeshComponent* const Shadow = DuplicateObject( Proxy, this );
		// The copy is made after the materials are resolved, so it starts with the effect
		// materials. A component hidden in game casts a shadow only if hidden shadows are switched
		// on as well.
		Shadow->SetCastShadow( true );
		Shadow->SetCastHiddenShadow( true );
		Shadow->SetAffectDistanceFieldLighting( false );
		Shadow->SetHiddenInGame( true );
		Shadow->RegisterComponent();
		// The copy joins mMeshComponents so that SetupSlicePlane sets the same parameters on it as
		// on the visible proxy.
		mMeshComponents.Add( Shadow );
		mMainMeshes.Add( Shadow );

		Proxy->SetCastShadow( false );
		Proxy->SetAffectDistanceFieldLighting( true );
	}
	Proxy->RegisterComponent();
}

void AKRBuildEffectActor::CreateSkeletalProxy( const USkeletalMeshComponent& source, const TArray<float>& customData, FProxyList& out_proxies )
{
	if( !source.GetSkeletalMeshAsset() )
	{
		return;
	}

	USkeletalMeshComponent* const Proxy = NewObject<USkeletalMeshComponent>( this );
	Proxy->SetSkeletalMesh( source.GetSkeletalMeshAsset(), true );
	Proxy->SetWorldTransform( source.GetComponentTransform() );
	Proxy->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	// Without an animation class the proxy gets no animation blueprint to run.
	Proxy->SetAnimInstanceClass( source.ComponentHasTag( TEXT( "ForceIdle" ) ) ? nullptr : source.GetAnimClass() );
	Proxy->SetForcedLOD( 1 );
	SetCustomDataOnProxy( *Proxy, customData );
	ResolveMaterial( Proxy, source.OverrideMaterials );
	Proxy->RegisterComponent();
	mMeshComponents.Add( Proxy );
	out_proxies.Add( Proxy );
}

// --- Materials ---

void AKRBuildEffectActor::SetCustomDataOnProxy( UMeshComponent& proxy, const TArray<float>& customData )
{
	for( int32 Index = 0; Index < customData.Num(); ++Index )
	{
		proxy.SetCustomPrimitiveDataFloat( Index, customData[ Index ] );
	}
}

void AKRBuildEffectActor::ResolveMaterial( UMeshComponent* mesh, const TArray<TObjectPtr<UMaterialInterface>>& overrideMaterials )
{
	FName AssetName;
	// Without an asset name the mesh keeps its materials. The name itself is used only in the log
	// message.
	if( !UKRMaterialEffectComponent::TryGetFNameFromMeshComponent( mesh, AssetName ) )
	{
		return;
	}

	const int32 NumSections = BuildEffectVisuals::CountSections( *mesh );
	for( int32 Slot = 0; Slot < NumSections; ++Slot )
	{
		UMaterialInterface* const Override = overrideMaterials.IsValidIndex( Slot ) ? overrideMaterials[ Slot ].Get() : nullptr;
		// FindEffectMaterial writes its result only on success, so after a failure the fallback is
		// still in place and goes into the slot.
		UMaterialInterface* EffectMaterial = mBuildEffectFallback;
		if( !FindEffectMaterial( mesh->GetMaterial( Slot ), Override, EffectMaterial ) )
		{
			UE_LOG( LogGame, Error, TEXT( "[BuildEffect] Failed to find remap material on %s, %s using fallback!" ), *mesh->GetName(), *AssetName.ToString() );
		}
		mesh->SetMaterial( Slot, EffectMaterial );
	}
}

bool AKRBuildEffectActor::FindEffectMaterial( UMaterialInterface* material, UMaterialInterface* overrideMaterial, UMaterialInterface*& out_effectMaterial )
{
	// The cases go from specific to general: the two decal materials, then swap data on the
	// material itself, then swap data inherited from a parent. A null material falls through to
	// the last case, where the override may still give a result.
	if( material && ( material == mDecalMaterial || material == mMaskedColorDecalMaterial ) )
	{
		out_effectMaterial = material == mDecalMaterial ? mDecalBuildEffectMaterial : mMaskedColorDecalEffectMaterial;
		return true;
	}
	if( const UKRBuildEffectMaterialSwapAssetData* const Swap = BuildEffectVisuals::GetSwapData( material ) )
	{
		out_effectMaterial = Swap->mBuildEffect;
		return true;
	}

	for( const UMaterialInterface* const Child : { overrideMaterial, material } )
	{
		if( const UKRBuildEffectMaterialSwapAssetData* const Swap = BuildEffectVisuals::FindInheritedSwapData( Child ) )
		{
			// Inherited swap data belongs to a parent, so its effect material lacks the values set
			// further down the chain. A dynamic instance can take them over. They come from the
			// override if there is one, even when the swap data was found through the other
			// material.
			UMaterialInstanceDynamic* const Instance = UMaterialInstanceDynamic::Create( Swap->mBuildEffect, this );
			if( UMaterialInstance* const Source = Cast<UMaterialInstance>( overrideMaterial ? overrideMaterial : material ) )
			{
				Instance->CopyParameterOverrides( Source );
			}
			out_effectMaterial = Instance;
			return true;
		}
	}
	return false;
}

// --- The slice plane ---

void AKRBuildEffectActor::SetupSlicePlane()
{
	// The first argument includes components without collision, which the proxies are.
	const FBox LocalBox = CalculateComponentsBoundingBoxInLocalSpace( true, false );
	const FVector Extent = LocalBox.GetExtent();
	const auto ToWorld = [ & ]( double x, double y ) { return GetActorTransform().TransformPosition( LocalBox.GetCenter() + FVector( x, y, 0. ) ); };
	mSideMidpoints[ Front ] = ToWorld( Extent.X, 0. );
	mSideMidpoints[ Back ] = ToWorld( -Extent.X, 0. );
	mSideMidpoints[ Right ] = ToWorld( 0., Extent.Y );
	mSideMidpoints[ Left ] = ToWorld( 0., -Extent.Y );

	FVector PlaneAxisX;
	FVector2D PlaneExtent;
	if( IsSweptVertically() )
	{
		// The height is measured along the world's Z axis, whereas the side midpoints follow the
		// rotation of the actor.
		const FVector HalfHeight( 0., 0., mActorBounds.GetExtent().Z );
		mSliceStart = ToWorld( 0., 0. ) - HalfHeight;
		mSliceEnd = ToWorld( 0., 0. ) + HalfHeight;
		PlaneAxisX = ( mSideMidpoints[ Front ] - mSideMidpoints[ Back ] ).GetSafeNormal();
		PlaneExtent = FVector2D( Extent.X, Extent.Y );
	}
	else
	{
		// Takes the side farthest from the actor, then the side farthest from that one. With the
		// actor at the centre of a box with extents 400 by 100, Front and Back tie at 400 and
		// Front is kept as the end; the start is then Back, 800 away.
		mSliceEnd = FindFarthestSideMidpoint( GetActorLocation() );
		mSliceStart = FindFarthestSideMidpoint( mSliceEnd );
		PlaneAxisX = FVector::UpVector;
		// The plane's X axis points up here, so its first extent is the height. The second is the
		// shorter horizontal one: for the box above 100, which gives a scale of 100 / 50 = 2.
		PlaneExtent = FVector2D( Extent.Z, FMath::Min( Extent.X, Extent.Y ) );
	}

	// The plane's mesh reaches this far from its centre.
	constexpr double PlaneMeshExtent = 50.;
	mSlicePlane->SetWorldRotation( FRotationMatrix::MakeFromXZ( PlaneAxisX, ( mSliceStart - mSliceEnd ).GetSafeNormal() ).Rotator() );
	mSlicePlane->SetRelativeScale3D( FVector( PlaneExtent.X / PlaneMeshExtent, PlaneExtent.Y / PlaneMeshExtent, 2. ) );

	// Belt and pipe segments are not in this list; CreateSplineSegments and CreateSplineVisuals
	// give them an index and a total instead.
	for( UMeshComponent* const Proxy : mMeshComponents )
	{
		Proxy->SetVectorParameterValueOnMaterials( BuildEffectParameter::Begin, mSliceEnd );
		Proxy->SetVectorParameterValueOnMaterials( BuildEffectParameter::End, mSliceStart );
	}
	SetScalarOnProxies( mMeshComponents, BuildEffectParameter::Materialize, 0.f );
	SetScalarOnProxies( mMeshComponents, BuildEffectParameter::HeatGlow, 1.f );
	SetScalarOnProxies( mMeshComponents, BuildEffectParameter::Volume, mVolumeCurve.GetRichCurveConst()->Eval( mVolume ) );
	SetScalarOnProxies( mMeshComponents, BuildEffectParameter::GlowLineWidth, 5.f );
}

bool AKRBuildEffectActor::IsSweptVertically() const
{
	// The direction of a row needs two meshes to measure from, so the count has to be checked
	// before the elements are read.
	if( mIsBlueprint || mMainMeshes.Num() < 2 || mNumBuildables < 2 )
	{
		return true;
	}
	// Buildings that were placed in a row are swept along the row.
	const FVector Direction = ( mMainMeshes[ 1 ]->GetComponentLocation() - mMainMeshes[ 0 ]->GetComponentLocation() ).GetSafeNormal();
	// The absolute value lets a stack count whether it was built upwards or downwards: (0, 0,
	// -400) becomes (0, 0, 1) and matches, while (800, 0, 0) becomes (1, 0, 0) and does not.
	return Direction.GetAbs().Equals( FVector::UpVector, UE_KINDA_SMALL_NUMBER );
}

FVector AKRBuildEffectActor::FindFarthestSideMidpoint( const FVector& from ) const
{
	FVector Farthest = mSideMidpoints[ Front ];
	for( const FVector& Midpoint : mSideMidpoints )
	{
		// Squared distances rank the same as distances and need no root. On a tie the earlier
		// midpoint stays, with Front as the first candidate.
		if( FVector::DistSquared( Midpoint, from ) > FVector::DistSquared( Farthest, from ) )
		{
			Farthest = Midpoint;
		}
	}
	return Farthest;
}
