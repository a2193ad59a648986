// Node looks for a package that isn't installed in all folders above, up to the disk's own. On Windows any user of the
// computer may make one there, and Node would run it.
import Module from 'node:module';

const placesFor = Module._nodeModulePaths;
Module._nodeModulePaths = (from) => {
  const [above] = from.split('node_modules');
  return placesFor(from).filter((place) => above === from || place.startsWith(above));
};
