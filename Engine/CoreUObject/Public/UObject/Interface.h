#pragma once

#include "UObject/Object.h"

/** The base of the classes that describe interfaces to reflection. They are never instantiated. */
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

	/** Returns the object that implements the interface. */
	virtual UObject* _getUObject() const;

protected:
	virtual ~IInterface() {}
};
