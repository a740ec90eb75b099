#pragma once

#include "Creature/KRCreatureActionAnimated.h"
#include "KRCreatureActionPull.generated.h"

/** Throws the target through the air, so that it lands in front of the creature. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionPull : public UKRCreatureActionAnimated
{
	GENERATED_BODY()

public:
	UKRCreatureActionPull();

	/** Pulls at once, unless there is a montage with a notify for it. */
	void PerformAction_Implementation() override;

protected:
	void OnAnimNotify_Implementation( const UKRAnimNotify* notify ) override;

private:
	/** Returns whether the target was thrown. */
	bool PerformPull();
	FVector GetDestination() const;
};
