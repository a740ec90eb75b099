/*
 * Sets up a tool whose own look-at text replaces that of nodes.
 */
#include "ResourceTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(ResourceTypes)

ATestProspectingTool::ATestProspectingTool()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mEquipmentLookAtDescOverride = FText::FromString(TEXT("{Purity} {Ore} ahead"));
}
