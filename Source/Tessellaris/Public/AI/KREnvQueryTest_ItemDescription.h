#pragma once

#include "EnvironmentQuery/EnvQueryTest.h"
#include "KREnvQueryTest_ItemDescription.generated.h"

class UKRItemDescriptor;

/** Lets items in the world pass that are of exactly one class. */
UCLASS()
class TESSELLARIS_API UKREnvQueryTest_ItemDescription : public UEnvQueryTest
{
	GENERATED_BODY()

public:
	UKREnvQueryTest_ItemDescription();

	void RunTest( FEnvQueryInstance& queryInstance ) const override;

protected:
	UPROPERTY( EditAnywhere, Category = "Item" )
	TSubclassOf<UKRItemDescriptor> mItemDescriptorClass;
};
