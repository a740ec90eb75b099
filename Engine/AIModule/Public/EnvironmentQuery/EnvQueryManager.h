#pragma once

#include "EnvironmentQuery/EnvQuery.h"
#include "EnvQueryManager.generated.h"

DECLARE_DELEGATE_OneParam(FQueryFinishedSignature, TSharedPtr<FEnvQueryResult>);

/** A query with its querier and the values of its parameters. */
struct AIMODULE_API FEnvQueryRequest
{
	FEnvQueryRequest() = default;
	explicit FEnvQueryRequest(const UEnvQuery* Query, UObject* RequestOwner = nullptr)
		: QueryTemplate(Query)
		, Owner(RequestOwner)
	{}

	FEnvQueryRequest& SetFloatParam(FName ParamName, float Value);
	/** Runs the query in the next frame. Returns its number, or INDEX_NONE. */
	int32 Execute(EEnvQueryRunMode::Type Mode, FQueryFinishedSignature const& FinishDelegate);

	TWeakObjectPtr<const UEnvQuery> QueryTemplate;
	TWeakObjectPtr<UObject> Owner;
	TMap<FName, float> NamedParams;
};

/** Runs the environment queries of a world. Server only. */
UCLASS(config=Game, defaultconfig)
class AIMODULE_API UEnvQueryManager : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the world's manager, or null. */
	static UEnvQueryManager* GetCurrent(const UObject* WorldContextObject);
	virtual UWorld* GetWorld() const override;

	int32 RunQuery(const FEnvQueryRequest& Request, EEnvQueryRunMode::Type RunMode, FQueryFinishedSignature const& FinishDelegate);
	TSharedPtr<FEnvQueryResult> RunInstantQuery(const FEnvQueryRequest& Request, EEnvQueryRunMode::Type RunMode);
	/** Returns the value of a parameter of a query that runs, or 0. */
	float FindNamedParam(int32 RequestId, FName ParamName) const;
	bool HasNamedParam(int32 RequestId, FName ParamName) const;

	void Tick(float DeltaSeconds);

private:
	struct FPendingQuery
	{
		int32 QueryID;
		FEnvQueryRequest Request;
		EEnvQueryRunMode::Type RunMode;
		FQueryFinishedSignature FinishDelegate;
	};

	TArray<FPendingQuery> PendingQueries;
	/** The parameters of the query that is running. */
	TMap<FName, float> CurrentParams;
	int32 CurrentQueryID = INDEX_NONE;
	int32 LastQueryID = 0;
};
