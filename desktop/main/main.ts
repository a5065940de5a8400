// The host's entry.
console.log('Glimbra');
