#pragma once

#include "EnvironmentQuery/EnvQueryTest.h"
#include "KREnvQueryTest_CreatureFood.generated.h"

/** Lets items in the world pass that the querying creature eats. Only the exact classes of the creature's food count. */
UCLASS()
class TESSELLARIS_API UKREnvQueryTest_CreatureFood : public UEnvQueryTest
{
	GENERATED_BODY()

public:
	UKREnvQueryTest_CreatureFood();

	void RunTest( FEnvQueryInstance& queryInstance ) const override;
	FText GetDescriptionDetails() const override;
};
