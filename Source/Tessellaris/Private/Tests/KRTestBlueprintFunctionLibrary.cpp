#include "Tests/KRTestBlueprintFunctionLibrary.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRDecorationTemplate.h"
#include "Components/PrimitiveComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Tests/KRBuildableSpawnStrategy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTestBlueprintFunctionLibrary )

static UKRBuildableSpawnStrategy* FindCompatibleStrategy( const TArray<UKRBuildableSpawnStrategy*>& strategies, AKRBuildable* buildable )
{
	UKRBuildableSpawnStrategy* const* const Found = strategies.FindByPredicate(
		[ buildable ]( const UKRBuildableSpawnStrategy* strategy ) { return strategy && strategy->IsCompatibleWith( buildable ); } );
	return Found ? *Found : nullptr;
}

bool UKRTestBlueprintFunctionLibrary::SpawnBlueprintFromDescriptor( UKRBlueprintDescriptor* blueprintDescriptor, const FTransform& transform,
	UObject* worldContext, const TArray<UKRBuildableSpawnStrategy*>& spawnStrategies, TArray<AKRBuildable*>& out_buildables )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( worldContext );
	if( !Blueprints || !blueprintDescriptor )
	{
		return false;
	}
	const auto PreSpawn = [ &spawnStrategies ]( AKRBuildable* buildable )
	{
		if( UKRBuildableSpawnStrategy* const Strategy = FindCompatibleStrategy( spawnStrategies, buildable ) )
		{
			Strategy->PreSpawnBuildable( buildable );
		}
	};
	TArray<AKRBuildable*> Buildables;
	Blueprints->LoadStoredBlueprint( blueprintDescriptor, transform, Buildables, false, nullptr, nullptr, PreSpawn );
	for( AKRBuildable* const Buildable : Buildables )
	{
		// A lightweight building has left a record and is gone.
		if( !IsValid( Buildable ) )
		{
			continue;
		}
		if( UKRBuildableSpawnStrategy* const Strategy = FindCompatibleStrategy( spawnStrategies, Buildable ) )
		{
			Strategy->PostSpawnBuildable( Buildable );
		}
		out_buildables.Add( Buildable );
	}
	return !Buildables.IsEmpty();
}

/** Returns where a component template would stand if its actor stood at the root transform. */
static FTransform ResolveComponentTransform(
	const USceneComponent& component, const FTransform& root, const TMap<USceneComponent*, FKRComponentParentAttachmentInfo>& attachments )
{
	FTransform Transform = component.GetRelativeTransform();
	const FKRComponentParentAttachmentInfo* Attachment = attachments.Find( const_cast<USceneComponent*>( &component ) );
	for( int32 Depth = 0; Attachment && Attachment->ParentComponent && Depth < attachments.Num(); ++Depth )
	{
		const USceneComponent& Parent = *Attachment->ParentComponent;
		Transform = Transform * Parent.GetSocketTransform( Attachment->AttachToSocketName, RTS_Component ) * Parent.GetRelativeTransform();
		Attachment = attachments.Find( const_cast<USceneComponent*>( &Parent ) );
	}
	return Transform * root;
}

FVector UKRTestBlueprintFunctionLibrary::EstimateBuildableBounds( const FTransform& originTransform, TSubclassOf<AKRBuildable> buildableClass )
{
	TArray<UActorComponent*> Components;
	TMap<USceneComponent*, FKRComponentParentAttachmentInfo> Attachments;
	UKRBlueprintFunctionLibrary::GetAllComponentsInClass( buildableClass, UPrimitiveComponent::StaticClass(), Components, Attachments );
	if( buildableClass )
	{
		UKRBlueprintFunctionLibrary::GetAllComponentsInClass(
			buildableClass.GetDefaultObject()->mDecoratorClass, UPrimitiveComponent::StaticClass(), Components, Attachments );
	}

	FBox Bounds( ForceInit );
	for( const UActorComponent* const Component : Components )
	{
		const UPrimitiveComponent& Primitive = *CastChecked<UPrimitiveComponent>( Component );
		if( Primitive.GetCollisionEnabled() != ECollisionEnabled::NoCollision )
		{
			Bounds += Primitive.CalcBounds( ResolveComponentTransform( Primitive, originTransform, Attachments ) ).GetBox();
		}
	}
	return Bounds.IsValid ? Bounds.GetExtent() : FVector::ZeroVector;
}
