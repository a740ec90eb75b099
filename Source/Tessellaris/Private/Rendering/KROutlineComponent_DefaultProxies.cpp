// The proxies that stand in for the instanced parts of an outlined actor.

#include "Rendering/KROutlineComponent.h"

#include "AbstractInstanceInterface.h"
#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "KRLogCategories.h"
#include "KROutlineRules.h"
#include "Rendering/KRGlassIdentifier.h"

namespace KROutline
{
	/** Gives a proxy its mesh and, if the mesh is glass, a material that writes depth. */
	static void SetProxyMesh( UStaticMeshComponent& proxy, UStaticMesh& mesh )
	{
		proxy.SetStaticMesh( &mesh );
		if( const UKRGlassIdentifier* const Glass = mesh.GetAssetUserData<UKRGlassIdentifier>() )
		{
			// The slots are counted after the mesh is set because they come from the mesh. Every
			// slot gets the same material, including slots of the mesh that are not glass
			// themselves.
			for( int32 Slot = 0; Slot < proxy.GetNumMaterials(); ++Slot )
			{
				proxy.SetMaterial( Slot, Glass->DepthOverrideMaterial );
			}
		}
	}

	static void CopyCustomData( const FInstanceData& instance, UStaticMeshComponent& proxy )
	{
		// An instance without any values has left them all at zero, which is no mistake.
		const TArray<float>& Values = instance.DefaultPerInstanceCustomData;
		if( Values.IsEmpty() )
		{
			return;
		}
		// With 4 floats declared and only 3 stored, indices 0 to 2 are copied, index 3 is logged
		// as an error, and the copy ends with the first three values in place.
		for( int32 Index = 0; Index < instance.NumCustomDataFloats; ++Index )
		{
			if( !Values.IsValidIndex( Index ) )
			{
				UE_LOG( LogGame, Error,
					TEXT( "UKROutlineComponent::ShowOutline - Trying to copy Custom Primitive Data from invalid index. (Index: %i, Num: %i)" ), Index,
					Values.Num() );
				return;
			}
			proxy.SetCustomPrimitiveDataFloat( Index, Values[ Index ] );
		}
	}

	/** Returns where an abstract instance of the actor stands in the world. A beam stretches its instances to its length. */
	static FTransform GetInstanceWorldTransform( const FInstanceData& instance, const AActor& actor )
	{
		FTransform Relative = instance.RelativeTransform;
		if( const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( &actor ); Beam && Beam->GetDefaultLength() > 0.f )
		{
			// This replaces the scale the instance had instead of multiplying it. A beam of length
			// 800 with a default length of 400 gets a Z scale of 2, while X and Y become 1. The
			// test above keeps a default length of zero out of the division.
			Relative.SetScale3D( FVector( 1.0, 1.0, Beam->GetLength() / Beam->GetDefaultLength() ) );
		}
		// The left transform applies first, so the instance is placed within the actor and then
		// moved with the actor into the world.
		return Relative * actor.GetActorTransform();
	}
}

void UKROutlineComponent::CreateDefaultProxies( FActorOutlineState& state )
{
	CreateColoredInstanceProxies( state );
	// The spline interface is tested first, so a class that implements both interfaces gets its
	// instances from CreateSplineProxies alone and not a second time from the other branch.
	if( state.Actor->GetClass()->ImplementsInterface( UKRSplineBuildableInterface::StaticClass() ) )
	{
		CreateSplineProxies( state );
	}
	else if( state.Actor->GetClass()->ImplementsInterface( UAbstractInstanceInterface::StaticClass() ) )
	{
		CreateLightweightInstanceProxies( state );
	}
}

void UKROutlineComponent::CreateColoredInstanceProxies( FActorOutlineState& state )
{
	for( const UStaticMeshComponent* const Mesh : TInlineComponentArray<UStaticMeshComponent*>( state.Actor.Get() ) )
	{
		// Meshes that draw themselves get no proxy here. The last test makes sure that there is a
		// mesh to dereference below.
		if( KROutline::IsDrawnAsInstance( *Mesh ) && !KROutline::IsIgnored( *Mesh ) && Mesh->GetStaticMesh() )
		{
			UStaticMeshComponent* const Proxy = CreateOutlineProxy( state, Mesh->GetFName() );
			KROutline::SetProxyMesh( *Proxy, *Mesh->GetStaticMesh() );
			Proxy->SetWorldTransform( Mesh->GetComponentTransform() );
		}
	}
}

void UKROutlineComponent::CreateSplineProxies( FActorOutlineState& state )
{
	for( const FInstanceData& Instance : IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( state.Actor ) )
	{
		if( !Instance.StaticMesh )
		{
			continue;
		}
		// The name depends only on the mesh, so pieces with the same mesh share one instanced
		// proxy and each adds an instance to it.
		const FName Name( *FString::Printf( TEXT( "Spline Proxy: %s" ), *Instance.StaticMesh->GetName() ) );
		UInstancedStaticMeshComponent* const Proxy = FindOrAddInstancedOutlineProxy( state.Actor, Name );
		Proxy->SetStaticMesh( Instance.StaticMesh );
		const int32 Index = Proxy->AddInstance( KROutline::GetInstanceWorldTransform( Instance, *state.Actor ), true );
		// The count is set once per proxy, because changing it later would reset the custom data
		// of the pieces added before.
		if( Proxy->NumCustomDataFloats == 0 )
		{
			Proxy->SetNumCustomDataFloats( Instance.NumCustomDataFloats );
		}

		// The custom data is what bends each piece along the spline.
		const int32 NumValues = FMath::Min( Instance.NumCustomDataFloats, Instance.DefaultPerInstanceCustomData.Num() );
		// Only values that exist are written. With 6 floats declared and 4 stored, the loop writes
		// 4 and the last two stay at zero.
		for( int32 Value = 0; Value < NumValues; ++Value )
		{
			Proxy->SetCustomDataValue( Index, Value, Instance.DefaultPerInstanceCustomData[ Value ] );
		}
		Proxy->MarkRenderStateDirty();
	}
}

void UKROutlineComponent::CreateLightweightInstanceProxies( FActorOutlineState& state )
{
	int32 NumProxies = 0;
	for( const FInstanceData& Instance : IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( state.Actor ) )
	{
		if( !Instance.StaticMesh )
		{
			continue;
		}
		// The counter keeps the names apart when several instances use the same mesh. Entries
		// without a mesh are skipped before it, so they use up no number.
		const FName Name( *FString::Printf( TEXT( "Instance [%i]: %s" ), NumProxies++, *Instance.StaticMesh->GetName() ) );
		UStaticMeshComponent* const Proxy = CreateOutlineProxy( state, Name );
		KROutline::SetProxyMesh( *Proxy, *Instance.StaticMesh );
		KROutline::CopyCustomData( Instance, *Proxy );
		Proxy->SetWorldTransform( KROutline::GetInstanceWorldTransform( Instance, *state.Actor ) );
		Proxy->MarkRenderStateDirty();
	}
}
