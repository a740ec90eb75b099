/*
 * Rebuilds the component tree of an actor class under a given root, without spawning the actor.
 * DuplicateComponents reads the class's default object, then lets FComponentTreeCopier go through
 * the native components and after them the blueprint nodes. The caller's duplicator makes each
 * copy, and the copier remembers it by name so that later components find their parent. Meshes
 * that exist only as lightweight instances are added last, directly under the root.
 */
#include "Hologram/KRComponentHelpers.h"

#include "AbstractInstanceInterface.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/SCS_Node.h"
#include "Engine/SimpleConstructionScript.h"
#include "GameFramework/Actor.h"
#include "Hologram/HologramHelpers.h"
#include "KRLogCategories.h"

namespace
{
	/** Walks the component templates of a class, and remembers each copy so that the children can be attached to it. */
	class FComponentTreeCopier
	{
	public:
		explicit FComponentTreeCopier( const KRComponentHelpers::FComponentDuplicator& duplicator )
			: mDuplicator( duplicator )
		{}

		// Has to run before CopyContentComponents, whose root nodes look up their native parents
		// in mCopies.
		void CopyNativeComponents( const AActor& defaults, USceneComponent* defaultRoot, FName rootSocketName )
		{
			USceneComponent* const Root = defaults.GetRootComponent();
			USceneComponent* const RootCopy = mDuplicator.Execute( defaultRoot, Root, Root->GetFName(), rootSocketName );
			// If the duplicator makes no copy of the root, defaultRoot takes its place, so the
			// children still have something to hang on.
			mCopies.Add( Root->GetFName(), RootCopy ? RootCopy : defaultRoot );

			const TInlineComponentArray<USceneComponent*> Templates( &defaults );
			TArray<USceneComponent*> Queue;
			for( USceneComponent* const Template : Templates )
			{
				// A component without an attach parent is treated as a child of the root. Deeper
				// ones are left out here and join the queue once their parent has been copied.
				if( Template != Root && ( !Template->GetAttachParent() || Template->GetAttachParent() == Root ) )
				{
					Queue.Add( Template );
				}
			}

			for( int32 Index = 0; Index < Queue.Num(); ++Index )
			{
				// The pointer is taken out of the queue first, because the Append below may move
				// the array's memory. The loop reads Num() anew on each pass and so reaches the
				// appended children.
				USceneComponent* const Template = Queue[ Index ];
				// Where no copy was made, the children are not queued, so the whole branch is left
				// out.
				if( CopyNativeComponent( *Template, Root->GetFName() ) )
				{
					// Templates are never registered, so they know their parents but not their children.
					Queue.Append(
						Templates.FilterByPredicate( [ Template ]( const USceneComponent* child ) { return child->GetAttachParent() == Template; } ) );
				}
			}
		}

		void CopyContentComponents( UBlueprintGeneratedClass& actorClass )
		{
			TArray<const UBlueprintGeneratedClass*> Classes;
			if( !UBlueprintGeneratedClass::GetGeneratedClassesHierarchy( &actorClass, Classes ) )
			{
				UE_LOG( LogHologram, Warning, TEXT( "SetupComponents, the class '%s' has compiler errors." ), *actorClass.GetName() );
				return;
			}

			// Base classes go first, because a subclass may attach its components to inherited ones.
			for( int32 Index = Classes.Num() - 1; Index >= 0; --Index )
			{
				if( const USimpleConstructionScript* const Script = Classes[ Index ]->SimpleConstructionScript )
				{
					for( const USCS_Node* const Node : Script->GetRootNodes() )
					{
						CopyNode( actorClass, *Node, nullptr );
					}
				}
			}
		}

	private:
		/** Returns whether a copy was made. */
		bool CopyNativeComponent( USceneComponent& componentTemplate, FName rootName )
		{
			const FString Name = componentTemplate.GetName();
			const USceneComponent* const Parent = componentTemplate.GetAttachParent();
			const FName ParentName = Parent ? Parent->GetFName() : rootName;
			UE_CLOG( !Parent, LogHologram, Log, TEXT( "SetupComponents, Setup native component '%s' with null as attach parent '%s', using root by default." ),
				*Name, *ParentName.ToString() );
			if( !mCopies.Contains( ParentName ) )
			{
				UE_LOG( LogHologram, Warning, TEXT( "SetupComponents, skipped native component '%s' cause no attach parent named '%s' could be found." ), *Name,
					*ParentName.ToString() );
				return false;
			}

			// A socket name only means something on the parent that it was set for, so a component
			// that falls back to the root gets none.
			const USceneComponent* const Copy = MakeCopy(
				componentTemplate, componentTemplate.GetFName(), ParentName, Parent ? componentTemplate.GetAttachSocketName() : FName() );
			UE_LOG( LogHologram, Log, TEXT( "SetupComponents, Setup native component '%s' with attach parent '%s', new component is '%s'." ), *Name,
				*ParentName.ToString(), *DescribeCopy( Copy ) );
			return Copy != nullptr;
		}

		// Copies a node and then, depth first, its children. Without a copy of the node its
		// children are skipped as well. A node whose parent name is none is skipped, and not hung
		// on the root as a native component would be.
		void CopyNode( UBlueprintGeneratedClass& actorClass, const USCS_Node& node, const USCS_Node* parentNode )
		{
			// The template is asked for with the most derived class, since a subclass may override
			// the values of an inherited component. Nodes that are not scene components have no
			// place in the tree and end here.
			USceneComponent* const Template = Cast<USceneComponent>( node.GetActualComponentTemplate( &actorClass ) );
			if( !Template )
			{
				return;
			}

			const FName Name = node.GetVariableName();
			// A root node has no parent node and names the component that it attaches to itself.
			const FName ParentName = parentNode ? parentNode->GetVariableName() : node.ParentComponentOrVariableName;
			if( ParentName.IsNone() )
			{
				UE_LOG( LogHologram, Warning, TEXT( "SetupComponents, skipped blueprint component '%s' because the %s attach parent was none." ),
					*Name.ToString(), parentNode ? TEXT( "blueprint" ) : TEXT( "native" ) );
				return;
			}
			if( !mCopies.Contains( ParentName ) )
			{
				UE_LOG( LogHologram, Log, TEXT( "SetupComponents, skipped blueprint component '%s' cause no attach parent named '%s' could be found." ),
					*Name.ToString(), *ParentName.ToString() );
				return;
			}

			const USceneComponent* const Copy = MakeCopy( *Template, Name, ParentName, node.AttachToName );
			if( Copy )
			{
				for( const USCS_Node* const Child : node.GetChildNodes() )
				{
					CopyNode( actorClass, *Child, &node );
				}
			}
			UE_LOG( LogHologram, Log, TEXT( "SetupComponents, Setup blueprint component '%s' with attach parent '%s', new component is '%s'." ),
				*Name.ToString(), *ParentName.ToString(), *DescribeCopy( Copy ) );
		}

		USceneComponent* MakeCopy( USceneComponent& componentTemplate, FName name, FName parentName, FName socketName )
		{
			// The lookup asserts if the name is missing, so both callers check mCopies.Contains
			// first.
			USceneComponent* const Copy = mDuplicator.Execute( mCopies[ parentName ], &componentTemplate, name, socketName );
			if( Copy )
			{
				mCopies.Add( name, Copy );
			}
			return Copy;
		}

		static FString DescribeCopy( const USceneComponent* copy ) { return copy ? copy->GetName() : FString( TEXT( "nullptr" ) ); }

		// Only a reference is held, so the duplicator must outlive the copier.
		const KRComponentHelpers::FComponentDuplicator& mDuplicator;
		// Maps the name of a template to its copy, or the root's name to defaultRoot if the root
		// was not copied.
		TMap<FName, USceneComponent*> mCopies;
	};
}

void KRComponentHelpers::CreateHologramMeshesForInstances(
	AActor& defaults, UObject& outer, USceneComponent& parent, TArray<UStaticMeshComponent*>* out_meshes )
{
	// The interface check must come first, because calling an Execute_ function on an object
	// without the interface asserts.
	if( !defaults.GetClass()->ImplementsInterface( UAbstractInstanceInterface::StaticClass() )
		|| !IAbstractInstanceInterface::Execute_DoesContainLightweightInstances( &defaults ) )
	{
		return;
	}
	for( const FInstanceData& Instance : IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( &defaults ) )
	{
		UStaticMeshComponent* const Mesh = Instance.CreateStaticMeshComponent( &outer );
		// Mobility is matched before attaching, because the engine refuses to attach a static
		// component to a movable parent.
		Mesh->SetMobility( parent.Mobility );
		Mesh->AttachToComponent( &parent, FAttachmentTransformRules::KeepRelativeTransform );
		FHologramHelpers::RegisterAsHologramMesh( *Mesh );
		if( out_meshes )
		{
			out_meshes->Add( Mesh );
		}
	}
}

void KRComponentHelpers::DuplicateComponents( TSubclassOf<AActor> actorClass, USceneComponent* defaultRoot, const FComponentDuplicator& duplicator,
	TArray<UStaticMeshComponent*>* out_instanceMeshes, FName rootAttachSocketName )
{
	if( !actorClass )
	{
		UE_LOG( LogHologram, Warning, TEXT( "DuplicateComponents failed because no actor class provided." ) );
		return;
	}
	if( !defaultRoot )
	{
		UE_LOG( LogHologram, Warning, TEXT( "DuplicateComponents failed because no defaultRoot provided." ) );
		return;
	}
	if( !duplicator.IsBound() )
	{
		UE_LOG( LogHologram, Warning, TEXT( "DuplicateComponents failed because the duplicator was not bound correctly." ) );
		return;
	}

	AActor& Defaults = *actorClass.GetDefaultObject();
	// Without a usable root there is no tree to copy, but the instance meshes below are still
	// created.
	if( Defaults.GetRootComponent() && !Defaults.GetRootComponent()->IsEditorOnly() )
	{
		FComponentTreeCopier Copier( duplicator );
		Copier.CopyNativeComponents( Defaults, defaultRoot, rootAttachSocketName );
		// The cast gives null for a purely native class, which has no construction scripts.
		if( UBlueprintGeneratedClass* const ContentClass = Cast<UBlueprintGeneratedClass>( actorClass.Get() ) )
		{
			Copier.CopyContentComponents( *ContentClass );
		}
	}
	CreateHologramMeshesForInstances( Defaults, *defaultRoot, *defaultRoot, out_instanceMeshes );
}
