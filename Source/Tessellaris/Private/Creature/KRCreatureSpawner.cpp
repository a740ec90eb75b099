#include "Creature/KRCreatureSpawner.h"

#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureSpawner )

TSubclassOf<AKRCreature> AKRCreatureSpawner::GetCreatureToSpawn() const
{
	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	const bool IsReplaced = mCreatureClass && Subsystem && Subsystem->GetArachnidCreaturesDisabled() && mCreatureClass.GetDefaultObject()->IsArachnid();
	return IsReplaced ? mCreatureClassArachnidOverride : mCreatureClass;
}
