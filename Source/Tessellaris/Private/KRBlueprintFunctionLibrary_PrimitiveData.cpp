/*
 * Turns factory customizations into the custom floats of an actor's meshes and abstract instances,
 * and reads the components of an actor class without spawning it. A customization is checked for
 * length first, then made into one set of fixed floats, which goes to the meshes and the instances
 * alike. The class queries combine the native components of the default object with the templates
 * in the construction scripts of the blueprint classes. Skins, default colors and outline
 * occlusion are set directly on the components.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "AbstractInstanceInterface.h"
#include "AbstractInstanceManager.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/SCS_Node.h"
#include "Engine/SimpleConstructionScript.h"
#include "Factory/KRFactorySettings.h"
#include "KRLogCategories.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

namespace
{
	using FFixedCustomData = TArray<float, TInlineAllocator<KRCustomDataIndex::NumFixed>>;

	/** Builds the fixed floats of a mesh from a customization whose Data has all of them. */
	FFixedCustomData MakeMeshCustomData( const FFactoryCustomizationData& customization, int32 colorSlotFallback )
	{
		// Works on a copy, so the customization passed in keeps its own floats.
		FFixedCustomData Floats( customization.Data.GetData(), KRCustomDataIndex::NumFixed );

		// The fallback slot counts only if no swatch is set.
		const int32 ColorSlot = customization.SwatchDesc ? UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( customization.SwatchDesc )
														 : colorSlotFallback;
		// Only the custom slot takes its colors from the override data. Other slots keep the
		// floats that Data already holds.
		if( ColorSlot == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID )
		{
			customization.OverrideColorData.WriteCustomData( Floats );
		}

		const int32 PatternID = customization.PatternDesc ? UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( customization.PatternDesc ) : 0;
		// Packs two values into one float: pattern 12 with rotation 3 becomes 12.3. This works for
		// rotations below 10, since 10 would already read as the next pattern. Without a pattern
		// the rotation is dropped, or a rotation of 3 would leave 0.3.
		Floats[ KRCustomDataIndex::MeshPattern ] = PatternID != 0 ? PatternID + customization.PatternRotation * 0.1f : 0.f;
		Floats[ KRCustomDataIndex::MeshMaterial ] = customization.MaterialDesc
			? UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( customization.MaterialDesc )
			: 0;
		Floats[ KRCustomDataIndex::HasPower ] = customization.HasPower;
		return Floats;
	}

	// The first index lets the fixed and the extra floats go into the same mesh with separate
	// calls.
	void WriteMeshCustomData( UMeshComponent& mesh, int32 firstIndex, TConstArrayView<float> floats )
	{
		for( int32 Index = 0; Index < floats.Num(); ++Index )
		{
			mesh.SetCustomPrimitiveDataFloat( firstIndex + Index, floats[ Index ] );
		}
	}

	/** Overwrites the fixed floats of all abstract instances of the actor, and keeps the floats behind them. */
	void WriteInstanceCustomData( AActor& actor, const FFixedCustomData& floats )
	{
		const IAbstractInstanceInterface* const Instanced = Cast<IAbstractInstanceInterface>( &actor );
		if( !Instanced || !IAbstractInstanceInterface::Execute_DoesContainLightweightInstances( &actor ) )
		{
			return;
		}
		for( FInstanceHandle* const Handle : Instanced->GetLightweightInstanceHandles() )
		{
			if( Handle )
			{
				TArray<float> Data = Handle->GetCustomData();
				// Never shrinks existing data, so floats behind the fixed ones survive. The copy
				// below needs room for all fixed floats, so NumPerInstance must not be less than
				// NumFixed.
				Data.SetNumZeroed( Data.IsEmpty() ? KRCustomDataIndex::NumPerInstance : FMath::Max( Data.Num(), floats.Num() ) );
				FMemory::Memcpy( Data.GetData(), floats.GetData(), floats.Num() * sizeof( float ) );
				AAbstractInstanceManager::SetCustomPrimitiveDataOnHandle( Handle, Data, true );
			}
		}
	}

	/** Finds the template to which a root node of a construction script is attached by name. */
	USceneComponent* FindParentTemplate( const USCS_Node& node, UBlueprintGeneratedClass* actorClass,
		TConstArrayView<const UBlueprintGeneratedClass*> contentClasses, TConstArrayView<UActorComponent*> nativeComponents )
	{
		// A native parent has no script node, so it is looked up by name among the components of
		// the class default object.
		if( node.bIsParentComponentNative )
		{
			UActorComponent* const* const Native = nativeComponents.FindByPredicate(
				[ &node ]( const UActorComponent* component ) { return component->GetFName() == node.ParentComponentOrVariableName; } );
			return Native ? Cast<USceneComponent>( *Native ) : nullptr;
		}
		for( const UBlueprintGeneratedClass* const Class : contentClasses )
		{
			// The node names both the class that owns its parent and the parent's variable, so the
			// right script has to be found first.
			if( Class->GetFName() == node.ParentComponentOwnerClassName && Class->SimpleConstructionScript )
			{
				// Resolving the template for actorClass, not for the class that declares it, picks
				// up changes made in a child blueprint.
				const USCS_Node* const Parent = Class->SimpleConstructionScript->FindSCSNode( node.ParentComponentOrVariableName );
				return Parent ? Cast<USceneComponent>( Parent->GetActualComponentTemplate( actorClass ) ) : nullptr;
			}
		}
		return nullptr;
	}
}

// Reads the ID from the class default object, so no descriptor has to be created. No class gives
// INDEX_NONE, not 0, which is why MakeMeshCustomData tests for null before it asks.
int32 UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( TSubclassOf<UKRFactoryCustomizationDescriptor> customizationDesc )
{
	return customizationDesc ? customizationDesc.GetDefaultObject()->ID : INDEX_NONE;
}

// Does nothing for an actor or a customization that is not there yet. onlyApplyToComponent limits
// the meshes only; the abstract instances of the actor are updated in any case.
void UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( AActor* actor, const FFactoryCustomizationData& customizationData, int32 colorSlotFallback,
	UMeshComponent* onlyApplyToComponent, bool isLightweightTemporary )
{
	if( !actor || !customizationData.IsInitialized() )
	{
		return;
	}
	// MakeMeshCustomData copies NumFixed floats without a check, so a shorter array has to be
	// turned away here.
	if( customizationData.Data.Num() < KRCustomDataIndex::NumFixed )
	{
		UE_LOG( LogGame, Warning, TEXT( "The customization of %s was not applied: it has %i floats and needs %i." ), *actor->GetName(),
			customizationData.Data.Num(), KRCustomDataIndex::NumFixed );
		return;
	}

	const FFixedCustomData Floats = MakeMeshCustomData( customizationData, colorSlotFallback );
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( actor ) )
	{
		// An instanced proxy does not draw itself; its instance gets the floats through the instance manager. The proxy of a pipe support stays a mesh although
		// nothing blocks its instancing any more.
		const UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( Mesh );
		if( ( !onlyApplyToComponent || Mesh == onlyApplyToComponent ) && ( !Proxy || !Proxy->IsInstanced() ) )
		{
			WriteMeshCustomData( *Mesh, 0, Floats );
			// The extra floats follow directly behind the fixed ones. They go to meshes only, not
			// to the instances.
			WriteMeshCustomData( *Mesh, KRCustomDataIndex::NumFixed, customizationData.ExtraData );
		}
	}
	// Stricter than the null test above: an actor that is being destroyed no longer updates its
	// instances.
	if( IsValid( actor ) )
	{
		WriteInstanceCustomData( *actor, Floats );
	}
}

// Sets only the two colors, four floats each, and leaves the other custom floats of the meshes as
// they are.
void UKRBlueprintFunctionLibrary::ApplyDefaultColorPrimitiveData( AActor* actor )
{
	if( !actor )
	{
		return;
	}
	const FLinearColor Primary = UKRFactorySettings::Get()->mDefaultFactoryColor_Primary;
	const FLinearColor Secondary = UKRFactorySettings::Get()->mDefaultFactoryColor_Secondary;
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( actor ) )
	{
		Mesh->SetCustomPrimitiveDataVector4( KRCustomDataIndex::PrimaryColor, FVector4( Primary.R, Primary.G, Primary.B, Primary.A ) );
		Mesh->SetCustomPrimitiveDataVector4( KRCustomDataIndex::SecondaryColor, FVector4( Secondary.R, Secondary.G, Secondary.B, Secondary.A ) );
	}
}

// Pairs meshes and skin data by component name, and skips null meshes. If several entries set the
// same slot of a mesh, the last one wins.
void UKRBlueprintFunctionLibrary::ApplySkinDataToMeshArray( const TArray<UMeshComponent*>& compArr, const FFactorySkinComponentGroup& groupData )
{
	for( UMeshComponent* const Mesh : compArr )
	{
		for( const FFactorySkinComponentData& Component : groupData.mComponentData )
		{
			if( Mesh && Component.ComponentName == Mesh->GetFName() )
			{
				for( const FIndexToMaterialData& Element : Component.IndexToMaterialData )
				{
					Mesh->SetMaterial( Element.Index, Element.Material );
				}
			}
		}
	}
}

// Adds to both outputs without clearing them. The class filter applies to out_components only; the
// parent map takes scene components of any class.
void UKRBlueprintFunctionLibrary::GetAllComponentsInClass( TSubclassOf<AActor> inClass, TSubclassOf<UActorComponent> inActorComponentClass,
	TArray<UActorComponent*>& out_components, TMap<USceneComponent*, FKRComponentParentAttachmentInfo>& out_parentComponentMap )
{
	if( !IsValid( inClass.Get() ) )
	{
		return;
	}
	const auto AddIfWanted = [ & ]( UActorComponent* component )
	{
		// Without a component class nothing is added, though the parent map is still filled.
		if( inActorComponentClass && component->IsA( inActorComponentClass ) )
		{
			out_components.Add( component );
		}
	};

	// The default object holds only the components made in C++. Those added in a blueprint exist
	// as templates in its construction script and are read below.
	const TInlineComponentArray<UActorComponent*> NativeComponents( inClass.GetDefaultObject() );
	for( UActorComponent* const Component : NativeComponents )
	{
		AddIfWanted( Component );
		if( USceneComponent* const Scene = Cast<USceneComponent>( Component ) )
		{
			out_parentComponentMap.Add( Scene, { Scene->GetAttachParent(), Scene->GetAttachSocketName() } );
		}
	}

	UBlueprintGeneratedClass* const ActorClass = Cast<UBlueprintGeneratedClass>( inClass.Get() );
	TArray<const UBlueprintGeneratedClass*> ContentClasses;
	// A purely native class gives an empty list, so the loop is skipped.
	UBlueprintGeneratedClass::GetGeneratedClassesHierarchy( ActorClass, ContentClasses );
	for( const UBlueprintGeneratedClass* const Class : ContentClasses )
	{
		const USimpleConstructionScript* const Script = Class->SimpleConstructionScript;
		if( !Script )
		{
			continue;
		}
		for( USCS_Node* const Node : Script->GetAllNodes() )
		{
			UActorComponent* const Template = Node->GetActualComponentTemplate( ActorClass );
			if( !Template )
			{
				continue;
			}
			AddIfWanted( Template );

			USceneComponent* const Scene = Cast<USceneComponent>( Template );
			// Only a root node refers to its parent by name. A node below another node of the same
			// script gets no entry in the map.
			if( Scene && !Script->FindParentNode( Node ) && !Node->ParentComponentOrVariableName.IsNone() )
			{
				out_parentComponentMap.Add( Scene, { FindParentTemplate( *Node, ActorClass, ContentClasses, NativeComponents ), Node->AttachToName } );
			}
		}
	}
}

// The filter for UMeshComponent guarantees that the checked cast succeeds. The attachment map is
// needed for the call but not used.
void UKRBlueprintFunctionLibrary::GetAllMeshComponentsInClass( TSubclassOf<AActor> inClass, TArray<UMeshComponent*>& out_components )
{
	TArray<UActorComponent*> Components;
	TMap<USceneComponent*, FKRComponentParentAttachmentInfo> Parents;
	GetAllComponentsInClass( inClass, UMeshComponent::StaticClass(), Components, Parents );
	for( UActorComponent* const Component : Components )
	{
		out_components.Add( CastChecked<UMeshComponent>( Component ) );
	}
}

void UKRBlueprintFunctionLibrary::OccludeOutlineByActor( AActor* actor, bool occlude )
{
	if( actor )
	{
		for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( actor ) )
		{
			OccludeOutlineByComponent( Primitive, occlude );
		}
	}
}

// Uses the same two settings as ShowOutline and HideOutline, so on a shared component the last
// call decides.
void UKRBlueprintFunctionLibrary::OccludeOutlineByComponent( UPrimitiveComponent* comp, bool occlude )
{
	if( comp )
	{
		comp->SetRenderCustomDepth( occlude );
		comp->SetCustomDepthStencilValue( occlude ? 1 : 0 );
	}
}
