#pragma once

#include "Buildables/KRBuildable.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRPoleDescriptor.h"

/** What pipe supports and pipe parts do alike with the mesh that their length chooses. */
namespace KRPipeSupportMesh
{
	/** Prepares the mesh component in the constructor of its building. */
	inline void Construct( UKRColoredInstanceMeshProxy& component, USceneComponent* root )
	{
		component.SetMobility( EComponentMobility::Static );
		component.SetupAttachment( root );
		component.ComponentTags.Add( UKRPoleDescriptor::mPoleMeshComponentTag );
		component.SetGenerateOverlapEvents( false );
	}

	/** Sets the mesh that is closest to the length, if the building was built with a pole descriptor. */
	inline void Choose( const AKRBuildable& building, float length, TObjectPtr<UStaticMesh>& out_mesh )
	{
		UClass* const Descriptor = building.GetBuiltWithDescriptor();
		if( Descriptor && Descriptor->IsChildOf<UKRPoleDescriptor>() )
		{
			out_mesh = UKRPoleDescriptor::FindBestHeightMesh( Descriptor, length ).Mesh;
		}
	}

	/** Makes the component draw the mesh by itself. The caller clears mBlockInstancing when the building has begun play. */
	inline void SetPlainMesh( UKRColoredInstanceMeshProxy& component, UStaticMesh* mesh )
	{
		component.SetInstanced( false );
		component.mInstanceManager = nullptr;
		component.mBlockInstancing = true;

		// A static component takes another mesh only while it is not registered.
		component.UnregisterComponent();
		component.SetStaticMesh( mesh );
		component.RegisterComponent();
	}
}
