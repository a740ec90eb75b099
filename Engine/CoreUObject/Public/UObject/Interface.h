#pragma once

#include "UObject/Object.h"

/** The object side of an interface: only described, never made. */
class COREUOBJECT_API UInterface : public UObject
{
public:
	using Super = UObject;
	using ThisClass = UInterface;
	static UClass* StaticClass();

	UInterface() {}
	UInterface(const FObjectInitializer& ObjectInitializer)
		: UObject(ObjectInitializer)
	{}
};

/** The base of every native interface. */
class COREUOBJECT_API IInterface
{
public:
	using UClassType = UInterface;

	/** The object that implements the interface. */
	virtual UObject* _getUObject() const;

protected:
	virtual ~IInterface() {}
};
