#pragma once

#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"

namespace KRMainMesh
{
	/** Attaches a piece of equipment to the mesh of its holder that is shown on this machine. */
	inline void Attach( AActor& equipment, const AKRCharacterPlayer& character, FName socket )
	{
		// Snapping also resets the relative location and rotation.
		equipment.AttachToComponent( character.GetMainMesh(), FAttachmentTransformRules::SnapToTargetIncludingScale, socket );
		// A mesh that is hidden when the view changes hides what is attached to it, and that may have been put away since.
		if( USceneComponent* const Root = equipment.GetRootComponent(); Root && !Root->GetVisibleFlag() )
		{
			Root->SetVisibility( true, true );
		}
	}
}
